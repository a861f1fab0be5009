// How the program reaches its users and hears back from them. A build for a real deployment puts its own values here;
// the reserved top-level domain keeps anybody from serving updates to a build that did not.

/** The site that serves the update feeds. */
export const DOWNLOAD_HOST = 'download.orvane.example';

/**
 * Where usage data go; while it is empty, nowhere. It permits only sending, never reading. Its form:
 * `InstrumentationKey=<guid>;IngestionEndpoint=<https address>/;LiveEndpoint=<https address>/;ApplicationId=<guid>`.
 */
export const TELEMETRY_CONNECTION_STRING: string = '';

/** The predecessor's installer package, and so its folder in the local application data of Windows. */
export const PENDREL_PACK_ID = 'OrvanePendrel';

/** By this the task bar and the notifications of Windows know the program. */
export const WINDOWS_APPLICATION_ID = 'example.orvane.novlet';

/** The name of the desktop file on Linux. The keys that a user has granted hang on it, so it never changes. */
export const LINUX_APPLICATION_ID = 'example.orvane.novlet';

/** The same since the first Mac build. */
export const MAC_BUNDLE_ID = 'example.orvane.novlet';

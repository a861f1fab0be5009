import { lastPathSegment } from '../../shared/attribution/paths.js';
import { shorten } from '../../shared/base/text.js';
import { asString, asText, type JsonRecord } from '../agents/parseHelpers.js';
import { asMoment, TITLE_MAX } from './history/sessionHistory.js';
import { withoutLongPathPrefix } from './history/toolLines.js';
import type { Lister } from './lister.js';
import { APP_SCHEMES, type ListedSession, type Listing, UUID } from './listing.js';

/** The threads that changed since `cutoffMs`. Rejects when Codex's state database cannot be read. */
export async function listCodex(lister: Lister, codexHome: string, cutoffMs: number): Promise<Listing> {
  const threads = (await lister.codexThreads(codexHome, cutoffMs)).map(listedThread);
  return { sessions: threads.filter(({ id, file }) => UUID.test(id) && file !== ''), gaps: new Map() };
}

function listedThread(row: JsonRecord): ListedSession & { id: string } {
  const id = asText(row['id']);
  const cwd = withoutLongPathPrefix(asText(row['cwd']));
  const seconds = row['updated_at'];
  const atMs = (typeof seconds === 'number' && asMoment(seconds * 1000)) || 0;
  const [firstLine = ''] = asText(row['title']).split(/\r?\n/, 1);
  return {
    provider: 'codex',
    id,
    file: withoutLongPathPrefix(asText(row['rollout_path'])),
    atMs,
    describe: () => ({
      url: `${APP_SCHEMES.codex}://threads/${id}`,
      successorId: null,
      facts: {
        id,
        provider: 'codex',
        title: asText(row['name']) || shorten(firstLine, TITLE_MAX),
        project: asString(row['project_name']) ?? lastPathSegment(cwd),
        cwd,
        model: asText(row['model']),
        updatedAt: atMs,
        canOpen: true,
      },
    }),
  };
}

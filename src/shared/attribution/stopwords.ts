/** File extensions that are long enough for a keyword and say nothing. */
export const EXTENSIONS: ReadonlySet<string> = words(`
  tsx jsx html htm json yaml yml xaml xml css scss less csproj sln config lock svg png jpg jpeg gif pdf exe dll log txt
  csv bak tmp
`);

/** German function words, and three words for files. */
const STOPWORDS_DE = words(`
  aber alle allen aller alles als also anderen auch auf aus bei beim bereits bin bis bitte dann das dass dem den der des
  die dies diese diesem diesen dieser dieses doch dort durch ein eine einem einen einer eines etwas fuer für ganz gegen
  gemacht hab habe haben hat hatte hier ihr ihre immer ist kann kein keine mehr mit muss nach neu neue neuen neuer nicht
  noch nur oder ohne schon sehr sein seine sich sind soll sollte test tests über ueber und uns unser unter vom von vor
  war waren was wenn werden wie wieder wir wird wurde wurden zum zur zwei datei dateien ordner
`);

/** English function words, and the few nouns that stand in most titles. */
const STOPWORDS_EN = words(`
  about after again all also and any are because been before being but can cannot code could did does done each file
  files folder for from get gets had has have her here him his how into its just like made make more most must new not
  now off one only other our out over own same she should some such test tests than that the their them then there these
  they this those through too under use used very was were what when where which while who why will with would you your
`);

const STOPWORDS_CALENDAR = words(`
  montag dienstag mittwoch donnerstag freitag samstag sonntag monday tuesday wednesday thursday friday saturday sunday
  januar februar maerz märz april juni juli august september oktober november dezember january february march may june
  july october december heute today gestern yesterday morgen tomorrow
`);

/** Folders common to source trees: in nearly every path, they would be keywords of every slice. */
const STOPWORDS_TREE = words(`
  src lib libs dist build bin obj out node modules packages vendor assets public static target temp source sources
`);

/** The words that never become a keyword, lower case. */
export const STOPWORDS: ReadonlySet<string> = new Set([
  ...STOPWORDS_DE,
  ...STOPWORDS_EN,
  ...STOPWORDS_CALENDAR,
  ...STOPWORDS_TREE,
  ...EXTENSIONS,
]);

function words(list: string): ReadonlySet<string> {
  return new Set(list.trim().split(/\s+/));
}

const PICTURES = 'png jpg jpeg heic webp gif tiff'
const KINDS: Record<string, string> = {
  image: PICTURES,
  picture: PICTURES,
  photo: PICTURES,
  screenshot: 'png jpg jpeg',
  video: 'mp4 mov m4v mkv webm avi',
  movie: 'mp4 mov m4v mkv webm avi',
  recording: 'm4a mp3 wav mp4 mov',
  song: 'mp3 m4a flac wav',
  zip: 'zip',
  archive: 'zip 7z rar tar gz tgz',
  spreadsheet: 'xlsx xls csv numbers ods',
  excel: 'xlsx xls',
  word: 'docx doc',
  document: 'pdf docx doc pages odt rtf txt md',
  presentation: 'pptx ppt key odp',
  powerpoint: 'pptx ppt',
  ebook: 'epub mobi',
  installer: 'dmg pkg exe msi',
  text: 'txt md',
  jpeg: 'jpg jpeg',
  jpg: 'jpg jpeg',
}
const EXTENSION_RE = /^\.?([a-z0-9]{2,5})$/
const EXTENSIONS = new Set(
  `pdf csv json xml txt md html png gif heic webp svg tiff mp3 mp4 mov wav m4a docx doc xlsx xls pptx ppt epub dmg pkg
  ics eml psd ai sketch rtf log sql yaml`.split(/\s+/),
)

/**
 * Returns the file extensions of a kind of file, such as "PDF" or "photo". There are none for a kind that only the content
 * tells, such as "invoice"; the job then looks at every file.
 */
export function extensionsOf(kind: string): string[] {
  const word = kind.toLowerCase().replace(/(?<=\w\w)s$/, '')
  if (Object.hasOwn(KINDS, word)) return KINDS[word]!.split(' ')
  const [, extension = ''] = EXTENSION_RE.exec(word) ?? []
  return EXTENSIONS.has(extension) || kind.startsWith('.') ? [extension] : []
}

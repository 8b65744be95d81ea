/*
 * Finds a file's kind from the ending of its name and draws the icon for a kind. The two halves
 * meet only in the kind strings, so a kind added to the patterns needs a glyph too, or it shows
 * the plain file.
 */
import {
  File,
  FileArchive,
  FileCode,
  FileImage,
  FileMusic,
  FilePlay,
  FileSpreadsheet,
  FileText,
  Folder,
  Presentation,
} from 'lucide-react'
import { type IconProps, lineIcon } from './line-icons.tsx'

const PlainFile = lineIcon(File)

const PdfFile = (props: IconProps) => (
  <PlainFile {...props}>
    <rect key="label" x="8" y="13" width="8" height="5" rx="1" />
  </PlainFile>
)

const GLYPHS = new Map([
  ['folder', lineIcon(Folder)],
  ['slides', lineIcon(Presentation)],
  ['doc', lineIcon(FileText)],
  ['pdf', PdfFile],
  ['code', lineIcon(FileCode)],
  ['image', lineIcon(FileImage)],
  ['video', lineIcon(FilePlay)],
  ['audio', lineIcon(FileMusic)],
  ['sheet', lineIcon(FileSpreadsheet)],
  ['archive', lineIcon(FileArchive)],
])

/**
 * `fileKindOf` never returns "folder", so a caller has to pass that kind itself.
 */
export function FileTypeIcon({ kind, ...props }: IconProps & { kind: string }) {
  const Glyph = GLYPHS.get(kind) ?? PlainFile
  return <Glyph {...props} />
}

/**
 * The first match wins and each pattern is tied to the name's end: "backup.tar.gz" is an archive
 * by its ".gz", and "notes.pdf.txt" is a doc.
 */
const KINDS_BY_NAME: [RegExp, string][] = [
  [/\.pdf$/i, 'pdf'],
  [/\.(docx?|pages|rtf|txt|md|odt)$/i, 'doc'],
  [/\.(pptx?|key|odp)$/i, 'slides'],
  [/\.(xlsx?|numbers|csv|tsv|ods)$/i, 'sheet'],
  [/\.(png|jpe?g|webp|gif|heic|svg|tiff?)$/i, 'image'],
  [/\.(mp4|mov|mkv|webm|avi)$/i, 'video'],
  [/\.(mp3|m4a|wav|flac|aac|ogg)$/i, 'audio'],
  [/\.(zip|tar|gz|tgz|7z|rar|dmg)$/i, 'archive'],
  [/\.([cm]?[jt]sx?|json|ya?ml|py|rb|go|rs|swift|java|kt|c|h|cpp|cs|sh|sql|html|css)$/i, 'code'],
]

export const fileKindOf = (name: string) =>
  KINDS_BY_NAME.find(([pattern]) => pattern.test(name))?.[1] ?? 'file'

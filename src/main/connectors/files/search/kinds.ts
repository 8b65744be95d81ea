/*
 * Links each kind of file to the content types that a search asks for, and judges by type or
 * extension whether a hit is code. The query writer uses the type lists to include kinds and to
 * leave code out, while the ranking calls isCode on hits that were found.
 */
import { extname } from 'node:path'
import type { FileKind } from '../../../../shared/asks/local-sources/file-ask.ts'
import { wordSet } from '../../../../shared/util/words.ts'

/** The content types of each kind. A file also has the types that its own type belongs to. */
export const KIND_TYPES: Readonly<Record<FileKind, readonly string[]>> = {
  pdf: ['com.adobe.pdf'],
  doc: [
    'com.microsoft.word.doc',
    'org.openxmlformats.wordprocessingml.document',
    'org.oasis-open.opendocument.text',
    'com.apple.iwork.pages.pages',
    'com.apple.iwork.pages.sffpages',
    'public.rtf',
    'public.plain-text',
    'com.adobe.pdf',
  ],
  slides: ['public.presentation'],
  sheet: ['public.spreadsheet', 'public.comma-separated-values-text'],
  image: ['public.image'],
  video: ['public.movie'],
  audio: ['public.audio'],
  folder: ['public.folder'],
  text: ['public.text'],
  archive: ['public.archive', 'com.apple.disk-image'],
}

/**
 * The query tests these against a file's whole type tree, so their subtypes are left out too.
 */
export const CODE_CONTENT_TYPES = ['public.source-code', 'public.script', 'public.json', 'public.xml']
const CODE_TYPE = /source|script|json|xml|code/
/**
 * Written in lower case with the dot, the form that isCode looks up: "App.TS" becomes ".ts".
 */
const CODE_EXTENSIONS = wordSet(`
  .js .mjs .cjs .ts .tsx .jsx .py .rb .go .rs .java .kt .swift .c .h .cc .cpp .hpp .cs .php .sh .zsh .pl .lua .sql .css .scss
  .json .yml .yaml .toml .xml .plist .lock .map .vue .svelte .gradle .proto .ipynb`)

export const isCode = ({ name, contentType }: { name: string; contentType: string | null }): boolean =>
  (contentType !== null && CODE_TYPE.test(contentType)) || CODE_EXTENSIONS.has(extname(name).toLowerCase())

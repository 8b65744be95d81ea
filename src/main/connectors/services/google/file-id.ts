export const GOOGLE_FILES_HOST = 'docs.google.com'

export type GoogleFileKind = 'document' | 'spreadsheets'

export interface GoogleFileId {
  id: string
  /** The tab of a spreadsheet that a link names. */
  gid?: number
}

const ID = /^[\w-]{20,128}$/
const PATH = /^\/(document|spreadsheets)\/(?:u\/\d+\/)?d\/([\w-]{20,128})(?:\/|$)/
const TAB = /(?:^|[#&?])gid=(\d{1,12})\b/

/** Reads the id from a document's link, or takes a bare id as it is. */
export function googleFileId(input: unknown, kind: GoogleFileKind): GoogleFileId | undefined {
  if (typeof input !== 'string') return undefined
  const text = input.trim()
  if (ID.test(text)) return { id: text }
  const url = URL.parse(text)
  if (url?.protocol !== 'https:' || url.host !== GOOGLE_FILES_HOST) return undefined
  const [, found, id] = PATH.exec(url.pathname) ?? []
  if (found !== kind || !id) return undefined
  const gid = TAB.exec(`${url.hash}&${url.search}`)?.[1]
  return { id, ...(gid && { gid: Number(gid) }) }
}

export const googleFileLink = (kind: GoogleFileKind, id: string): string =>
  `https://${GOOGLE_FILES_HOST}/${kind}/d/${id}/edit`

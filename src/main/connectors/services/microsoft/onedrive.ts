/*
 * Searches OneDrive and reads text files from it. Reading goes in steps: fetch the item's details,
 * decide from type, name and size whether it can be shown, then download and clip the text. A file
 * that is not text or is too large still gives its details and link with a note, while a failed
 * download throws.
 */
import { htmlToText } from '../../../../shared/page-text/html-to-text.ts'
import { trimmedText } from '../../../../shared/util/cut-text.ts'
import { asObject, type JsonObject, numberOr, textOr } from '../../../../shared/util/json.ts'
import { definedFields, objectsOf } from '../../../../shared/util/present.ts'
import { discard } from '../../../backend/call-frame.ts'
import { ReplyTooLarge } from '../../../backend/reply-text.ts'
import { isHttps } from '../../sign-in/discovery/published-documents.ts'
import { countOr } from '../session/arguments.ts'
import { ToolFailure } from '../session/failures.ts'
import { readText } from '../session/service-api.ts'
import { readTool, textProperty } from '../session/tool-definition.ts'
import type { GraphApi, GraphTool } from './graph-session.ts'
import { clip } from './message-text.ts'

const DOWNLOAD_TIMEOUT_MS = 20_000
const MAX_FILE_BYTES = 512 * 1024
const SELECT_FILE = '$select=id,name,size,webUrl,lastModifiedDateTime,file,folder'
const TEXT_TYPE = /^text\/|^application\/(?:json|xml|javascript|x-yaml|yaml|[\w.-]+\+(?:json|xml))$/i
const TEXT_NAME =
  /\.(?:txt|md|markdown|csv|tsv|json|ya?ml|xml|html?|log|ini|toml|rtf|tex|js|ts|jsx|tsx|py|rb|go|rs|java|kt|swift|c|h|cpp|cs|css|sql|sh|ps1|srt|vtt|ics|eml)$/i

const mimeTypeOf = ({ file }: JsonObject) => trimmedText(asObject(file)?.mimeType, 100)
const kindOf = (item: JsonObject) => (item.folder ? 'folder' : mimeTypeOf(item) || 'file')

function folderOf({ parentReference }: JsonObject): string {
  // The path starts with the drive's root: /drive/root:/Trips becomes /Trips. An item directly in
  // the root leaves nothing, which is shown as a single slash.
  const path = textOr(asObject(parentReference)?.path, '').replace(/^\/drive\/root:?/, '')
  return trimmedText(path, 300) || '/'
}

export const searchFiles: GraphTool = {
  listed: readTool('onedrive_search_files', {
    title: 'Search OneDrive',
    description: "Searches the user's OneDrive files and folders by name and content.",
    properties: {
      query: textProperty('Words of the name or the content.'),
      top: { type: 'integer', minimum: 1, maximum: 25, description: 'How many to return (default 10).' },
    },
    required: ['query'],
  }),
  async run({ api, base }, args, signal) {
    const query = trimmedText(args.query, 200)
    if (!query) throw new ToolFailure('Say what to search for.')
    // The query sits in single quotes inside the address, so an apostrophe is doubled first and
    // the whole is encoded after: it's becomes it''s.
    const quoted = encodeURIComponent(query.replaceAll("'", "''"))
    const options = `$top=${countOr(args.top, 10, 25)}&$select=id,name,size,webUrl,lastModifiedDateTime,parentReference,file,folder`
    const { value } = await api.object(`${base}/me/drive/root/search(q='${quoted}')?${options}`, { signal })
    const files = objectsOf(value).map((item) =>
      definedFields({
        id: item.id,
        name: item.name,
        folder: folderOf(item),
        kind: kindOf(item),
        size: item.size,
        modified: item.lastModifiedDateTime,
        link: item.webUrl,
      }),
    )
    return files.length > 0 ? { files } : { files, note: `No files matched "${query}".` }
  },
}

const notDownloaded = () => new ToolFailure('Could not download that file from OneDrive.')

/** Returns the response that holds the file. OneDrive mostly keeps it at another address, which takes no token. */
async function download({ api, base, fetch: send }: GraphApi, id: string, signal: AbortSignal | undefined) {
  const address = `${base}/me/drive/items/${encodeURIComponent(id)}/content`
  // The redirect has to come back unfollowed, so that the second request can go out through the
  // plain fetch, without the token.
  const response = await api.send(address, { signal, returnsRedirect: true })
  if (response.ok) return response
  // The body of this response is not used from here on, whether the code throws or follows the
  // redirect.
  discard(response)
  // Only a 3xx goes on to the second request. Any other status that is not a success ends here.
  if (response.status < 300 || response.status >= 400) throw notDownloaded()
  const location = response.headers.get('location')
  // A missing location is refused here too, along with one that is not https.
  if (!isHttps(location)) throw new ToolFailure('Microsoft did not give a download link for that file.')
  // The second request bypasses the API client and its time limit, so it needs one of its own. The
  // caller's signal, if given, can still end it sooner.
  const timeout = AbortSignal.timeout(DOWNLOAD_TIMEOUT_MS)
  const file = await send(location, { signal: signal ? AbortSignal.any([signal, timeout]) : timeout })
  if (file.ok) return file
  discard(file)
  throw notDownloaded()
}

export const readFile: GraphTool = {
  listed: readTool('onedrive_read_file', {
    title: 'Read a OneDrive file',
    description: 'Reads a text file of OneDrive. For any other file it returns the details and the link.',
    properties: { id: textProperty('The id of the file, from onedrive_search_files.') },
    required: ['id'],
  }),
  async run(graph, args, signal) {
    const asked = trimmedText(args.id, 400)
    if (!asked) throw new ToolFailure('Say which file to read.')
    const { api, base } = graph
    const item = await api.object(`${base}/me/drive/items/${encodeURIComponent(asked)}?${SELECT_FILE}`, {
      signal,
    })
    const name = textOr(item.name, '')
    const type = mimeTypeOf(item)
    const details = definedFields({
      id: item.id,
      name,
      kind: kindOf(item),
      size: item.size,
      modified: item.lastModifiedDateTime,
      link: item.webUrl,
    })
    // Either the type or the name is enough: notes.md is read even when its type is
    // application/octet-stream. A folder is turned away whatever it is called.
    if (item.folder || !(TEXT_TYPE.test(type) || TEXT_NAME.test(name)))
      return { ...details, note: 'Jarn reads text files here. Open the link to see this one.' }
    const tooLarge = { ...details, note: 'This file is too large to read here. Open the link to see it.' }
    // An absent size counts as infinite, so a file of unknown size is not downloaded. Exactly
    // 524,288 bytes still passes.
    if (numberOr(item.size, Number.POSITIVE_INFINITY) > MAX_FILE_BYTES) return tooLarge
    // `undefined` stands for too large, and other errors pass through.
    const text = await readText(await download(graph, asked, signal), MAX_FILE_BYTES).catch((error) => {
      // It has grown since its details were read.
      if (error instanceof ReplyTooLarge) return undefined
      throw error
    })
    // Compared with `undefined` because an empty file gives '', which is a valid text.
    if (text === undefined) return tooLarge
    // The type also counts, so a page saved without an .html or .htm ending is still turned into
    // plain text.
    const isHtml = /html?$/i.test(name) || /html/i.test(type)
    return { ...details, text: clip(isHtml ? htmlToText(text) : text) }
  },
}

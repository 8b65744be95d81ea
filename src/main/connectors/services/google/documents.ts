/*
 * Reads a Google Doc as plain text and makes new ones. Reading is one request whose reply
 * `docText` flattens. Making takes up to two: the first creates an empty document with its title,
 * the second inserts the text. The document exists once the first has succeeded, so a later
 * failure has to report its id and link.
 */
import { cutCharsSafe, trimmedText } from '../../../../shared/util/cut-text.ts'
import { textOr } from '../../../../shared/util/json.ts'
import { ReauthRequired } from '../../contract/errors.ts'
import { writtenText } from '../session/arguments.ts'
import { ToolFailure } from '../session/failures.ts'
import { readTool, textProperty, writeTool } from '../session/tool-definition.ts'
import { docText } from './document-text.ts'
import { GOOGLE_FILES_HOST, googleFileId, googleFileLink } from './file-id.ts'
import type { GoogleTool } from './google-session.ts'

export const MAX_TITLE_CHARS = 300
/** The model is shown the beginning; code that reads the whole result gets this much. */
const MAX_TEXT_CHARS = 100_000
const MAX_NEW_TEXT_CHARS = 100_000
/**
 * Checks the id in Google's reply before it goes into a link and the next request.
 */
const NEW_ID = /^[\w-]{10,128}$/

export const readDoc: GoogleTool = {
  listed: readTool('read_doc', {
    title: 'Read a Google Doc',
    description:
      'Reads the text of one Google Doc, with all its tabs, by its link or id. Use it to read, summarize or search a document whose link is known.',
    properties: { document: textProperty("The document's link or id.") },
    required: ['document'],
  }),
  async run({ api, docs }, { document }, signal) {
    const file = googleFileId(document, 'document')
    if (!file)
      throw new ToolFailure(`Give the Google Doc's link (${GOOGLE_FILES_HOST}/document/d/...) or its id.`)
    // Without `includeTabsContent` Google sends the first tab alone, in `body`, and the other tabs
    // would be missing without a sign.
    const address = `${docs}/v1/documents/${encodeURIComponent(file.id)}?includeTabsContent=true`
    const reply = await api.object(address, { signal })
    const text = docText(reply)
    // The flag compares the uncut text with the limit, so a text of exactly 100,000 characters is
    // returned whole and unmarked.
    return {
      title: trimmedText(reply.title, MAX_TITLE_CHARS),
      documentId: file.id,
      link: googleFileLink('document', file.id),
      text: cutCharsSafe(text, MAX_TEXT_CHARS),
      ...(text.length > MAX_TEXT_CHARS && { truncated: true }),
    }
  },
}

export const createDoc: GoogleTool = {
  listed: writeTool('create_doc', {
    title: 'Create a Google Doc',
    description:
      'Makes a new Google Doc with a title and, if given, its text. The text is plain, without formatting.',
    properties: {
      title: textProperty('The title of the new document.'),
      text: textProperty('The text of the new document.'),
    },
    required: ['title'],
  }),
  async run({ api, docs }, args, signal) {
    // Title and text are both checked before the first request, so a refused call leaves no
    // document behind.
    const title = writtenText(args.title, 'title', MAX_TITLE_CHARS).trim()
    if (!title) throw new ToolFailure('Give the new doc a title.')
    const text = writtenText(args.text, 'text', MAX_NEW_TEXT_CHARS)
    const { documentId } = await api.object(`${docs}/v1/documents`, { signal, body: { title } })
    const id = textOr(documentId, '')
    if (!NEW_ID.test(id)) throw new ToolFailure('Google did not say which doc it made.')
    const made = { created: true, title, documentId: id, link: googleFileLink('document', id) }
    // A text of nothing but white space needs no second request.
    if (!text.trim()) return made
    // Index 1 is where the body of a new document begins.
    const body = { requests: [{ insertText: { location: { index: 1 }, text } }] }
    try {
      await api.object(`${docs}/v1/documents/${encodeURIComponent(id)}:batchUpdate`, { signal, body })
    } catch (error) {
      // A lost sign-in is passed on as it is, so that the caller can ask for a new one. Other
      // errors become a failure whose message is JSON, with the made document and a note.
      if (error instanceof ReauthRequired) throw error
      const note = 'The doc was made, but its text could not be added.'
      throw new ToolFailure(JSON.stringify({ ...made, note }))
    }
    return made
  },
}

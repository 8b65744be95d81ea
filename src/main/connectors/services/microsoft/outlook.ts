/*
 * Searches and reads Outlook mail and saves drafts. Searching yields message ids, which reading
 * and replying take as input. Arguments are cleaned and checked before the request, so a refusal
 * leaves the mailbox untouched. The draft tool creates a message or a reply in the mailbox and
 * makes no request to send it.
 */
import { trimmedText } from '../../../../shared/util/cut-text.ts'
import { definedFields, listOf, objectsOf } from '../../../../shared/util/present.ts'
import { countOr, writtenText } from '../session/arguments.ts'
import { ToolFailure } from '../session/failures.ts'
import { readTool, textProperty, writeTool } from '../session/tool-definition.ts'
import type { GraphTool } from './graph-session.ts'
import { bodyText, clip, peopleTexts, personText } from './message-text.ts'

const MAX_SUBJECT_CHARS = 300
const MAX_DRAFT_CHARS = 50_000
const MAX_RECIPIENTS = 20
const MAX_ID_CHARS = 400
const SELECT_MAIL = '$select=id,subject,from,receivedDateTime,bodyPreview,isRead,hasAttachments,webLink'
const SELECT_MESSAGE =
  '$select=id,subject,from,toRecipients,ccRecipients,receivedDateTime,body,hasAttachments,webLink'
/**
 * Needs something before the @ and a dot in what follows, so mara and mara@host both fail. Spaces,
 * commas and angle brackets are excluded, so two addresses in one string, or a name with its
 * address, fail as well.
 */
const EMAIL = /^[^\s<>(),;:"@]+@[^\s<>(),;:"@]+\.[^\s<>(),;:"@]+$/

/**
 * Covers a missing subject as well as a blank one.
 */
const subjectOf = (subject: unknown) => trimmedText(subject, MAX_SUBJECT_CHARS) || '(no subject)'

export const searchMail: GraphTool = {
  listed: readTool('outlook_search_mail', {
    title: 'Search Outlook mail',
    description:
      "Searches the user's Outlook email, or lists the newest messages of the inbox. Use it for unread mail, new emails, and mail from or about somebody.",
    properties: {
      query: textProperty(
        'Words to look for in the sender, subject and text. Leave out for the newest mail.',
      ),
      unreadOnly: { type: 'boolean', description: 'Only unread mail of the inbox. Not used with a query.' },
      top: { type: 'integer', minimum: 1, maximum: 25, description: 'How many to return (default 10).' },
    },
  }),
  async run({ api, base }, { query: asked, top, unreadOnly }, signal) {
    // Quotes and backslashes would break the quoted search phrase built below, so they become
    // spaces. The outer trim removes those left at the ends: "ferry" in quotes becomes ferry. A
    // query made up of such characters ends up empty and lists the inbox.
    const query = trimmedText(trimmedText(asked, 200).replace(/["\\]/g, ' '))
    const count = `$top=${countOr(top, 10, 25)}`
    const options = [count, SELECT_MAIL]
    // A query excludes the unread filter, even when `unreadOnly` is true.
    if (query) options.unshift(`$search=${encodeURIComponent(`"${query}"`)}`)
    else if (unreadOnly === true) options.push(`$filter=${encodeURIComponent('isRead eq false')}`)
    // A search covers messages outside the inbox too, while the listing stays within it.
    const place = query ? '/me/messages' : '/me/mailFolders/inbox/messages'
    const { value } = await api.object(`${base}${place}?${options.join('&')}`, { signal })
    const messages = objectsOf(value).map((message) =>
      definedFields({
        id: message.id,
        subject: subjectOf(message.subject),
        from: personText(message.from),
        received: message.receivedDateTime,
        unread: message.isRead === false,
        attachments: message.hasAttachments === true,
        preview: trimmedText(message.bodyPreview, 300),
        link: message.webLink,
      }),
    )
    if (messages.length > 0) return { messages }
    // Names the cleaned query, which is what was searched for, and not the text as it was given.
    return { messages, note: query ? `No email matched "${query}".` : 'No messages.' }
  },
}

export const readMail: GraphTool = {
  listed: readTool('outlook_read_mail', {
    title: 'Read an Outlook message',
    description: 'Reads one Outlook email with its whole text and its recipients.',
    properties: { id: textProperty('The id of the message, from outlook_search_mail.') },
    required: ['id'],
  }),
  async run({ api, base }, args, signal) {
    const id = trimmedText(args.id, MAX_ID_CHARS)
    if (!id) throw new ToolFailure('Say which message to read.')
    // The `Prefer` header asks for the body as plain text. `bodyText` still converts HTML if that
    // is what comes back.
    const message = await api.object(`${base}/me/messages/${encodeURIComponent(id)}?${SELECT_MESSAGE}`, {
      signal,
      headers: { Prefer: 'outlook.body-content-type="text"' },
    })
    return definedFields({
      id: message.id,
      subject: subjectOf(message.subject),
      from: personText(message.from),
      to: peopleTexts(message.toRecipients),
      cc: peopleTexts(message.ccRecipients),
      received: message.receivedDateTime,
      attachments: message.hasAttachments === true,
      link: message.webLink,
      body: clip(bodyText(message.body)),
    })
  },
}

/** Reads a list of addresses. Throws unless every one has the form of an address. */
function recipients(value: unknown): { emailAddress: { address: string } }[] {
  // An entry that trims to nothing stays in the list as '' and fails the pattern below, so a blank
  // entry is refused and not skipped.
  const addresses = listOf(value ?? []).map((each) => trimmedText(each))
  // Absent or null means no recipients and gives an empty list. A lone string is refused even if
  // it is a good address.
  const isList = value === undefined || value === null || Array.isArray(value)
  // One bad entry refuses the whole list, so no draft is saved with some of its recipients
  // missing. More than 20 entries get the same message.
  if (!isList || addresses.length > MAX_RECIPIENTS || !addresses.every((address) => EMAIL.test(address)))
    throw new ToolFailure('One of the email addresses does not look right.')
  return addresses.map((address) => ({ emailAddress: { address } }))
}

export const createDraft: GraphTool = {
  listed: writeTool('outlook_create_draft', {
    title: 'Save an Outlook draft',
    description:
      'Saves an email as a draft in Outlook, as a new message or as a reply. It is never sent: the user sends it in Outlook.',
    properties: {
      to: { type: 'array', items: { type: 'string' }, description: 'The email addresses of the recipients.' },
      cc: { type: 'array', items: { type: 'string' }, description: 'The email addresses for Cc.' },
      subject: textProperty('The subject.'),
      body: textProperty('The text of the email.'),
      replyToId: textProperty('The id of the message to reply to. Its sender and subject are then used.'),
    },
    required: ['body'],
  }),
  async run({ api, base }, args, signal) {
    // The limit is passed on to refuse a longer text, not to shorten it: 50,001 characters give an
    // error.
    const content = writtenText(args.body, 'text', MAX_DRAFT_CHARS)
    if (!content.trim()) throw new ToolFailure('Say what the draft should say.')
    // Both lists are checked before the kind of draft is known, so a malformed address is refused
    // for a reply as well.
    const [to, cc] = [recipients(args.to), recipients(args.cc)]
    const replyToId = trimmedText(args.replyToId, MAX_ID_CHARS)
    const subject = writtenText(args.subject, 'subject', MAX_SUBJECT_CHARS).trim()
    // Cc alone is not enough for a new message. A reply gets its recipient from the message it
    // answers.
    if (!replyToId && to.length === 0) throw new ToolFailure('Say who the draft is to.')
    // Both branches resolve to the saved draft, so the result below is built the same way. A reply
    // passes on just the text, as a comment, and Outlook fills in the rest.
    const draft = await (replyToId
      ? api.object(`${base}/me/messages/${encodeURIComponent(replyToId)}/createReply`, {
          signal,
          body: { comment: content },
        })
      : api.object(`${base}/me/messages`, {
          signal,
          body: {
            subject,
            body: { contentType: 'Text', content },
            toRecipients: to,
            ...(cc.length > 0 && { ccRecipients: cc }),
          },
        }))
    // The subject is taken from the saved draft and not from the arguments, so a reply to "Ferry
    // times" shows "RE: Ferry times".
    return definedFields({
      saved: 'draft',
      sent: false,
      id: draft.id,
      subject: trimmedText(draft.subject, MAX_SUBJECT_CHARS),
      link: draft.webLink,
      note: 'Saved in Outlook Drafts. Nothing was sent. The user reviews and sends it in Outlook.',
    })
  },
}

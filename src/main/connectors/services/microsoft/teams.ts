/*
 * Lists, reads and writes Teams chats through Microsoft Graph. Each tool pairs the description
 * shown to the model with a `run` that checks its arguments, makes one request and reduces the
 * reply to a few fields. The ids that `listChats` returns are what the other two tools take as
 * `chatId`. Missing or empty arguments end in a `ToolFailure` before anything is sent.
 */
import { trimmedText } from '../../../../shared/util/cut-text.ts'
import { asObject, type JsonObject } from '../../../../shared/util/json.ts'
import { definedFields, objectsOf } from '../../../../shared/util/present.ts'
import { countOr, writtenText } from '../session/arguments.ts'
import { ToolFailure } from '../session/failures.ts'
import { readTool, textProperty, writeTool } from '../session/tool-definition.ts'
import type { GraphTool } from './graph-session.ts'
import { bodyText, clip } from './message-text.ts'

const MAX_ID_CHARS = 300
/**
 * A longer message is refused and not cut, whereas `MAX_SHOWN_CHARS` only shortens what is read.
 */
const MAX_MESSAGE_CHARS = 20_000
const MAX_SHOWN_CHARS = 2000
/**
 * Encoded because the slash and the space would otherwise stand bare in the address: it becomes
 * `lastMessagePreview%2FcreatedDateTime%20desc`.
 */
const NEWEST_FIRST = encodeURIComponent('lastMessagePreview/createdDateTime desc')

/**
 * Undefined when `from` is missing or names no user, so each step down is optional.
 */
const senderOf = ({ from }: JsonObject) =>
  trimmedText(asObject(asObject(from)?.user)?.displayName, 120) || undefined

export const listChats: GraphTool = {
  listed: readTool('teams_list_chats', {
    title: 'List Teams chats',
    description:
      "Lists the user's Microsoft Teams chats with the last message of each, the newest first. Use it for new Teams messages and to find a chat.",
    properties: {
      top: { type: 'integer', minimum: 1, maximum: 50, description: 'How many to return (default 15).' },
    },
  }),
  async run({ api, base }, { top }, signal) {
    // `countOr` keeps the number within what the tool promises: 80 becomes 50, 0 becomes 1, and a
    // missing `top` becomes 15.
    const options = `$top=${countOr(top, 15, 50)}&$expand=lastMessagePreview&$orderby=${NEWEST_FIRST}`
    const { value } = await api.object(`${base}/me/chats?${options}`, { signal })
    const chats = objectsOf(value).map((chat) => {
      // A chat without a preview gets an empty object here. It then has no `createdDateTime`, and
      // `last` is undefined below.
      const last = asObject(chat.lastMessagePreview) ?? {}
      return definedFields({
        id: chat.id,
        topic: trimmedText(chat.topic, 200) || undefined,
        type: chat.chatType,
        link: chat.webUrl,
        last: last.createdDateTime
          ? definedFields({
              from: senderOf(last),
              at: last.createdDateTime,
              text: trimmedText(bodyText(last.body), 300),
            })
          : undefined,
      })
    })
    return { chats }
  },
}

export const readChat: GraphTool = {
  listed: readTool('teams_read_chat', {
    title: 'Read a Teams chat',
    description: 'Reads the newest messages of one Microsoft Teams chat.',
    properties: {
      chatId: textProperty('The id of the chat, from teams_list_chats.'),
      top: { type: 'integer', minimum: 1, maximum: 50, description: 'How many to return (default 20).' },
    },
    required: ['chatId'],
  }),
  async run({ api, base }, { chatId: asked, top }, signal) {
    const chatId = trimmedText(asked, MAX_ID_CHARS)
    if (!chatId) throw new ToolFailure('Say which chat to read.')
    // The id is encoded since it comes from the model and has to stay one segment of the path.
    const address = `${base}/me/chats/${encodeURIComponent(chatId)}/messages?$top=${countOr(top, 20, 50)}`
    // The service counts `top` before the filter below drops the event messages, so asking for 20
    // can return fewer.
    const { value } = await api.object(address, { signal })
    // The others tell of events, such as somebody who joined.
    const messages = objectsOf(value).filter(({ messageType: type }) => !type || type === 'message')
    return {
      chatId,
      messages: messages.map((message) =>
        definedFields({
          id: message.id,
          from: senderOf(message),
          at: message.createdDateTime,
          text: clip(bodyText(message.body), MAX_SHOWN_CHARS),
        }),
      ),
    }
  },
}

export const sendChatMessage: GraphTool = {
  listed: writeTool('teams_send_chat_message', {
    title: 'Send a Teams message',
    description: 'Sends a message to an existing Microsoft Teams chat.',
    properties: {
      chatId: textProperty('The id of the chat, from teams_list_chats.'),
      text: textProperty('The message.'),
    },
    required: ['chatId', 'text'],
  }),
  async run({ api, base }, args, signal) {
    const chatId = trimmedText(args.chatId, MAX_ID_CHARS)
    // The length is checked before trimming, so spaces at the ends count towards the limit. A text
    // of spaces alone becomes empty and is refused below.
    const content = writtenText(args.text, 'message', MAX_MESSAGE_CHARS).trim()
    if (!chatId || !content) throw new ToolFailure('Say which chat and what to send.')
    // With `contentType` set to text, markup in the message is shown as written.
    const sent = await api.object(`${base}/chats/${encodeURIComponent(chatId)}/messages`, {
      signal,
      body: { body: { contentType: 'text', content } },
    })
    return definedFields({ sent: true, chatId, id: sent.id, at: sent.createdDateTime })
  },
}

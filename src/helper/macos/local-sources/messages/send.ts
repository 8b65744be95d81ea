/*
 * Sends a text through the app Messages and then watches its database for proof. The number of the
 * user's own messages is taken before the script runs, and afterwards it is counted again until it
 * differs or time runs out. While the database can't be read, there is neither a count nor a known
 * chat: the text goes to the address by iMessage, and success is reported without that proof.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import { isMessageAddress } from '../../../../shared/connectors/message-address.ts'
import { textOr } from '../../../../shared/util/json.ts'
import { messageOf } from '../../../../shared/util/message-of.ts'
import { Refusal } from '../../../program/commands/command.ts'
import type { Control } from '../control.ts'
import type { Op } from '../op.ts'
import type { SourcesMac } from '../sources-mac.ts'
import { isSameAddress } from './addresses.ts'
import { withMessages } from './database.ts'

const SEND_MS = 10_000
/**
 * Counted from the end of the script, not from the start of the call.
 */
const SHOWN_WITHIN_MS = 4000

/** Takes the text and a chat, or the text, nothing and an address. A known chat goes by the service that it last used. */
export const SEND_MESSAGE_SCRIPT = `on run {theText, theChat, theAddress}
  tell application "Messages"
    if theChat is not "" then
      send theText to chat id theChat
    else
      set theService to first service whose service type is iMessage
      send theText to buddy theAddress of theService
    end if
  end tell
end run`

/**
 * Lists each chat between two people with the other's address. The highest row comes first, so
 * that one wins when several chats fit the address.
 */
const CHATS = `
  SELECT c.guid, h.id FROM chat c
  JOIN chat_handle_join j ON j.chat_id = c.ROWID JOIN handle h ON h.ROWID = j.handle_id
  WHERE c.style = 45 ORDER BY c.ROWID DESC`

export function createSendMessage({ home, runTool }: SourcesMac, control: Control): Op {
  /** The number of the user's own messages; undefined while Jarn may not read them. */
  const countOwn = () =>
    withMessages(home, (query) =>
      Number(query('SELECT COUNT(*) AS own FROM message WHERE is_from_me = 1')[0]?.own),
    ).catch(() => undefined)
  // Compares in code rather than in SQL, since the same number may be written with or without its
  // country: "+1 212 555 0100" fits "212 555 0100".
  const chatWith = (address: string) =>
    withMessages(
      home,
      (query) => query(CHATS).find(({ id }) => isSameAddress(String(id), address))?.guid,
    ).catch(() => undefined)

  return async ({ to, text }) => {
    const address = textOr(to, '').trim()
    if (!isMessageAddress(address) || !text)
      throw new Refusal('bad_input', { detail: 'it needs a text, and a phone number or a mail address' })
    await control.need('messages')
    // Both must be read before sending. A count taken later could already include the new message,
    // and the loop below would then wait for a change that never comes.
    const [before, chat] = await Promise.all([countOwn(), chatWith(address)])
    // The text is an argument of the script and not part of its source, so quotes or line breaks
    // in it can't change what runs.
    const args = ['-e', SEND_MESSAGE_SCRIPT, String(text), textOr(chat, ''), address]
    await runTool('/usr/bin/osascript', args, SEND_MS).catch((error) => {
      throw new Refusal('failed', { detail: messageOf(error).trim() })
    })
    // Messages reports no failure, but lists what it has sent.
    for (const end = Date.now() + SHOWN_WITHIN_MS; before !== undefined && (await countOwn()) === before; ) {
      // The script has ended without an error by now, so this says only that no new message of the
      // user was listed in time.
      if (Date.now() > end) throw new Refusal('failed', { detail: 'timed out' })
      await sleep(200)
    }
    return { sent: { to: address } }
  }
}

import { Refusal } from '../../../program/commands/command.ts'
import { runOsascript } from '../run-script.ts'
import type { SourcesMac } from '../sources-mac.ts'
import type { MailRow } from './rows.ts'

const NEWEST = 50
/** Mail stands still while a script reads its inbox, the longer the larger that is. */
const LARGEST = 1000
export const TOO_LARGE = 'too-large'
export const [NEXT_ROW, NEXT_COLUMN] = ['\u001f', '\u001e']

/**
 * Prints the columns of the newest mails: their ids, senders, subjects, ages in seconds, and whether they were read. It
 * takes how many, and how large the inbox may be. JavaScript for Automation can't name a range.
 */
export const NEWEST_MAILS_SCRIPT = `on column(theList)
  set AppleScript's text item delimiters to character id 31
  return (theList as text) & character id 30
end column

on run {theMost, theLargest}
  tell application "Mail"
    set theCount to count of messages of inbox
    if theCount > (theLargest as integer) then return "${TOO_LARGE}"
    if theCount > (theMost as integer) then set theCount to theMost as integer
    if theCount is 0 then return ""
    repeat 2 times
      set theIds to id of messages 1 thru theCount of inbox
      set theSenders to sender of messages 1 thru theCount of inbox
      set theSubjects to subject of messages 1 thru theCount of inbox
      set theDates to date received of messages 1 thru theCount of inbox
      set theStates to read status of messages 1 thru theCount of inbox
      -- A mail that came meanwhile has moved the rows.
      if theIds is equal to (id of messages 1 thru theCount of inbox) then exit repeat
    end repeat
  end tell
  set theNow to current date
  set theAges to {}
  repeat with theDate in theDates
    set end of theAges to theNow - (contents of theDate)
  end repeat
  return column(theIds) & column(theSenders) & column(theSubjects) & column(theAges) & column(theStates)
end run`

/** Some time has passed since the ages were taken. */
const toMinute = (ms: number) => Math.round(ms / 60_000) * 60_000

/** Reads the newest mails of the inbox through Mail. Refuses an inbox that is too large for it. */
export async function readNewestMails(mac: Pick<SourcesMac, 'runTool'>): Promise<MailRow[]> {
  const printed = (
    await runOsascript(mac, ['-e', NEWEST_MAILS_SCRIPT, String(NEWEST), String(LARGEST)])
  ).replace(/\n$/, '')
  if (printed === TOO_LARGE)
    throw new Refusal('failed', { detail: 'the inbox is too large to read without Full Disk Access' })
  if (!printed) return []
  const [ids = [], senders = [], subjects = [], ages = [], states = []] = printed
    .split(NEXT_COLUMN)
    .map((column) => column.split(NEXT_ROW))
  const now = Date.now()
  return ids.map((id, row) => ({
    id: Number(id),
    from: senders[row] ?? '',
    subject: subjects[row] ?? '',
    // A large number has the decimal sign of the user's language.
    at: toMinute(now - Number(ages[row]?.replace(',', '.')) * 1000),
    mailbox: 'INBOX',
    isUnread: states[row] === 'false',
  }))
}

import { Refusal } from '../../../program/commands/command.ts'
import { runOsascript } from '../run-script.ts'
import type { SourcesMac } from '../sources-mac.ts'
import type { MailRow } from './rows.ts'

const NEWEST = 50
/** Mail stands still while a script reads its inbox, the longer the larger that is. */
const LARGEST = 1000
export const TOO_LARGE = 'too-large'
export const [NEXT_ROW, NEXT_COLUMN] = ['\u001f', '\u001e']

/** Reads the columns of the newest mails of a mailbox, and adds them to what the script prints. */
const addNewest = (mailbox: string) => `
      if theCount > (theMost as integer) then set theCount to theMost as integer
      repeat 2 times
        set theIds to id of messages 1 thru theCount of ${mailbox}
        set theSenders to sender of messages 1 thru theCount of ${mailbox}
        set theSubjects to subject of messages 1 thru theCount of ${mailbox}
        set theDates to date received of messages 1 thru theCount of ${mailbox}
        set theStates to read status of messages 1 thru theCount of ${mailbox}
        -- A mail that came meanwhile has moved the rows.
        if theIds is equal to (id of messages 1 thru theCount of ${mailbox}) then exit repeat
      end repeat
      set thePrinted to thePrinted & my printedMails(theIds, theSenders, theSubjects, theDates, theStates)`

/**
 * Prints the columns of the newest mails of each account: their ids, senders, subjects, ages in seconds, and whether they
 * were read. It takes how many, and how large the inbox may be. JavaScript for Automation can't name a range.
 *
 * The inbox lists one account after the other, so the newest mails of all are those of its mailboxes. It is read itself
 * where these don't have all its mails.
 */
export const NEWEST_MAILS_SCRIPT = `on column(theList)
  set AppleScript's text item delimiters to character id 31
  return (theList as text) & character id 30
end column

on printedMails(theIds, theSenders, theSubjects, theDates, theStates)
  set theNow to current date
  set theAges to {}
  repeat with theDate in theDates
    set end of theAges to theNow - (contents of theDate)
  end repeat
  return column(theIds) & column(theSenders) & column(theSubjects) & column(theAges) & column(theStates)
end printedMails

on run {theMost, theLargest}
  tell application "Mail"
    set theTotal to count of messages of inbox
    if theTotal > (theLargest as integer) then return "${TOO_LARGE}"
    if theTotal is 0 then return ""
    try
      set theBoxes to mailboxes of inbox
      set theCounts to {}
      set theSum to 0
      repeat with theAt from 1 to count of theBoxes
        set theBox to item theAt of theBoxes
        set theCount to count of messages of theBox
        set end of theCounts to theCount
        set theSum to theSum + theCount
      end repeat
      if theSum is not theTotal then error "These are not all mails."
      set thePrinted to ""
      repeat with theAt from 1 to count of theBoxes
        set theBox to item theAt of theBoxes
        set theCount to item theAt of theCounts
        if theCount > 0 then${addNewest('theBox')}
        end if
      end repeat
      return thePrinted
    end try
    set thePrinted to ""
    set theCount to theTotal${addNewest('inbox')}
    return thePrinted
  end tell
end run`

/** How many the script prints of each account. */
const COLUMNS = 5

/** Some time has passed since the ages were taken. */
const toMinute = (ms: number) => Math.round(ms / 60_000) * 60_000

/** Reads the newest mails of each account's inbox through Mail. Refuses an inbox that is too large for it. */
export async function readNewestMails(mac: Pick<SourcesMac, 'runTool'>): Promise<MailRow[]> {
  const printed = (
    await runOsascript(mac, ['-e', NEWEST_MAILS_SCRIPT, String(NEWEST), String(LARGEST)])
  ).replace(/\n$/, '')
  if (printed === TOO_LARGE)
    throw new Refusal('failed', {
      detail:
        'the inbox is too large to read without Full Disk Access. Allow that for Jarn in System Settings, then quit and reopen Jarn',
    })
  const columns = printed.split(NEXT_COLUMN).map((column) => column.split(NEXT_ROW))
  const now = Date.now()
  const mails: MailRow[] = []
  // The text ends with the sign between columns.
  for (let at = 0; at + COLUMNS < columns.length; at += COLUMNS) {
    const [ids = [], senders = [], subjects = [], ages = [], states = []] = columns.slice(at, at + COLUMNS)
    for (const [row, id] of ids.entries())
      mails.push({
        id: Number(id),
        from: senders[row] ?? '',
        subject: subjects[row] ?? '',
        // A large number has the decimal sign of the user's language.
        at: toMinute(now - Number(ages[row]?.replace(',', '.')) * 1000),
        mailbox: 'INBOX',
        isUnread: states[row] === 'false',
      })
  }
  return mails.sort((one, other) => other.at - one.at)
}

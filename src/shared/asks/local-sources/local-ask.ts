import { stripRequestWords } from '../lead-ins.ts'
import { type CalendarAsk, readCalendarAsk } from './calendar-ask.ts'
import { type ContactAsk, readContactAsk } from './contact-ask.ts'
import { type FileAsk, readFileAsk } from './file-ask.ts'
import { type NoteAsk, readNoteAsk } from './note-ask.ts'
import { type ReminderAsk, readReminderAsk } from './reminder-ask.ts'

export type LocalAsk = CalendarAsk | ReminderAsk | ContactAsk | NoteAsk | FileAsk

const MAX_ASK_CHARS = 120
/** The answer lies in a service, on the web or in a mail, or the ask goes on with something to do. */
const ELSEWHERE =
  /\b(?:google|gmail|outlook|e-?mail(?:ed|s)? (?:from|to|me|about)|emailed|inbox|slack|teams|notion|evernote|onenote|obsidian|drive|dropbox|onedrive|sharepoint|github|gitlab|jira|linear|asana|trello|todoist|figma|whatsapp|messages?|youtube|spotify|online|web|internet|website|and (?:send|email|open|move|delete|add|create|tell|text|call|share|copy|print|book|cancel|remind|summari[sz]e)|then)\b/
/** The points of "Dr. Reyes" and "2.5" end no sentence. */
const SEVERAL_SENTENCES = /(?<!\b(?:dr|mr|mrs|ms|st))[.?!;:] \S/

/**
 * Reads an ask that the calendar, the reminders, the contacts, the notes or the files of this computer answer at once.
 * Any ask that wants more, or anything else, gives null.
 */
export function readLocalAsk(ask: string, now: number): LocalAsk | null {
  if (ask.length > MAX_ASK_CHARS) return null
  const text = stripRequestWords(ask)
    .toLowerCase()
    .replace(/\s+(?:for me|again|quickly|real quick|right now|jarn)$/, '')
    .replaceAll(',', '')
  if (ELSEWHERE.test(text) || SEVERAL_SENTENCES.test(text)) return null
  return (
    readReminderAsk(text, now) ??
    readNoteAsk(text, now) ??
    readFileAsk(text, now) ??
    readContactAsk(text) ??
    readCalendarAsk(text, now)
  )
}

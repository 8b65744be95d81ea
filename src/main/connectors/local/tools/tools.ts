import type { ListedTool } from '../../contract/session.ts'
import { choice, creates, date, flag, limit, reads, text } from './definition.ts'

/** The tools of each source on this computer. There is an op with the name of each tool. */
export const LOCAL_SOURCE_TOOLS: ReadonlyMap<string, readonly ListedTool[]> = new Map([
  [
    'calendar',
    [
      reads(
        'calendar_list_events',
        "Lists the events of the user's calendars in a time range, the earliest first.",
        {
          'start!': date,
          'end!': date,
          limit: limit(200),
        },
      ),
      reads(
        'calendar_search',
        'Finds events whose title, place, notes or guests hold all the words. Without a range, those of the next year.',
        {
          'query!': text(),
          start: date,
          end: date,
          limit: limit(50),
        },
      ),
      creates('calendar_create_event', 'Adds an event to a calendar.', {
        'title!': text(),
        'start!': date,
        'end!': date,
        all_day: flag('The event lasts whole days.'),
        location: text(),
        notes: text(),
        calendar: text("The calendar's name. Without it, the user's default calendar."),
      }),
      reads('reminders_list', 'Lists the open reminders, those that are due first.', {
        due_before: date,
        list: text("The list's name."),
        completed: flag('Lists the completed ones instead, the latest first.'),
        limit: limit(200),
      }),
      creates('reminders_create', 'Adds a reminder.', {
        'title!': text(),
        due: date,
        notes: text(),
        list: text("The list's name. Without it, the user's default list."),
      }),
    ],
  ],
  [
    'contacts',
    [
      reads(
        'contacts_search',
        'Finds people by name, company, nickname or number, with their numbers and addresses.',
        {
          'query!': text(),
          limit: limit(25),
        },
      ),
    ],
  ],
  [
    'notes',
    [
      reads('notes_search', 'Finds notes whose title or text holds all the words, the newest first.', {
        'query!': text(),
        limit: limit(25),
      }),
      reads('notes_read', 'Reads the whole text of a note.', { 'id!': text('As `notes_search` gives it.') }),
      creates('notes_create', 'Writes a new note.', { 'title!': text(), 'body!': text(), folder: text() }),
      creates('notes_append', 'Adds text to the end of a note.', { 'id!': text(), 'text!': text() }),
    ],
  ],
  [
    'messages',
    [
      reads('messages_recent', 'Lists the latest messages, with one person or with everybody.', {
        person: text('A name, a phone number or a mail address.'),
        since: date,
        limit: limit(100),
      }),
      creates('messages_send', 'Sends a message to one person.', {
        'to!': text("A person's name in the contacts, a phone number or a mail address."),
        'text!': text(),
      }),
    ],
  ],
  [
    'mail',
    [
      reads(
        'mail_search',
        'Finds mails whose subject or sender holds all the words, the newest first. Each has its mailbox, such as Junk.',
        {
          query: text('A few words, or none for the newest mails.'),
          from: text('Words of the name or the address of the sender.'),
          since: date,
          unread: flag('Only unread mails.'),
          limit: limit(50),
        },
      ),
      reads('mail_read', 'Reads the text of a mail.', { 'id!': text('As `mail_search` gives it.') }),
      creates('mail_create_draft', 'Opens a new mail with these texts. The user reads and sends it.', {
        to: { type: 'array', items: text('A mail address, such as `contacts_search` gives it.') },
        'subject!': text(),
        'body!': text(),
      }),
    ],
  ],
  [
    'music',
    [
      reads('music_play', "Plays a song or a playlist of the user's own library in the app Music.", {
        'query!': text('Its name.'),
        kind: choice('song', 'playlist'),
      }),
      reads('spotify_play', 'Plays something on Spotify.', {
        'query!': text('A link to it on Spotify, or its name.'),
        kind: choice('track', 'album', 'playlist', 'artist'),
      }),
    ],
  ],
  [
    'maps',
    [
      reads('maps_search', 'Finds places by their name or kind, with their addresses.', {
        'query!': text(),
        near: text('An address or a town.'),
        limit: limit(20),
      }),
      reads('maps_travel_time', 'Tells how long a way takes.', {
        'from!': text("An address or a place. The user's home is in the memory, if they told it."),
        'to!': text('An address or a place.'),
        by: choice('car', 'walking', 'transit'),
      }),
    ],
  ],
  [
    'obsidian',
    [
      reads(
        'obsidian_search',
        "Finds notes of the user's Obsidian vault whose name or text holds all the words.",
        {
          'query!': text(),
          limit: limit(25),
        },
      ),
      reads('obsidian_read', 'Reads a note.', { 'path!': text('The path inside the vault.') }),
      creates('obsidian_create', 'Writes a new note.', {
        'path!': text('The path inside the vault, ending in ".md".'),
        'text!': text(),
      }),
      creates('obsidian_append', 'Adds text to the end of a note.', { 'path!': text(), 'text!': text() }),
    ],
  ],
])

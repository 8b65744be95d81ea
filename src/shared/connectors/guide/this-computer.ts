/*
 * Holds the guide texts for the sources on this computer and tells whether a service id belongs to
 * one of them. The same list serves both: connector-guide.ts puts it first in the whole guide, and
 * isOnThisComputer searches it by id. An entry added here therefore also makes its service count
 * as one that needs no sign-in.
 */
import { guideEntry as guide } from './entry.ts'

/**
 * The last three texts of an entry are split at semicolons, so "Add events; add reminders" becomes
 * two items, while "Names, phone numbers and addresses" stays one. An empty text gives an empty
 * list, as for the changes of contacts, music, maps and files. All five arguments are strings, so
 * the type check does not notice when two are swapped.
 */
export const THIS_COMPUTER = [
  guide(
    'calendar',
    'Your calendars and reminders',
    'Your events; your free and busy times; your reminders',
    'Add events; add reminders',
    "What's on my calendar today?; When am I free on Thursday afternoon?; Remind me on Friday to send the invoice",
  ),
  guide(
    'contacts',
    'The people in your address book',
    'Names, phone numbers and addresses',
    '',
    "What's Anna's phone number?; Where does Tom live?",
  ),
  guide(
    'notes',
    'Your notes in Apple Notes',
    'The titles and texts of your notes',
    'Write new notes; add to a note',
    'Find my note about the trip to Lisbon; Make a note with the packing list',
  ),
  guide(
    'messages',
    'Texts and iMessages',
    'Your recent messages, if you turn that on',
    'Send messages',
    'What did Anna write today?; Text Tom that I am ten minutes late',
  ),
  guide(
    'mail',
    'The accounts in Apple Mail',
    'Your mails, whether Mail is open or not',
    'Open drafts, which you send yourself',
    'Did the bank write to me?; Draft a mail to Tom that I am late',
  ),
  guide(
    'music',
    'Apple Music and Spotify',
    'Your songs and playlists, to play them; links to Spotify',
    '',
    'Play my running playlist',
  ),
  guide(
    'maps',
    "Apple's maps",
    'Places and their addresses; travel times',
    '',
    'Find a pharmacy near Quay Road; How long from home to the airport by train?',
  ),
  guide(
    'obsidian',
    'The notes in your vault',
    'The titles and texts of your notes',
    'Write new notes; add to a note',
    "Find my notes about pricing; Add this idea to today's note",
  ),
  guide(
    'files',
    'The files on this computer',
    'File names and what Spotlight knows of them',
    '',
    'Find the insurance PDF; Which files did I change yesterday?',
  ),
]

/** Whether a service is connected by an answer to the system, and not by a sign-in. */
export const isOnThisComputer = (service: string): boolean => THIS_COMPUTER.some(({ id }) => id === service)

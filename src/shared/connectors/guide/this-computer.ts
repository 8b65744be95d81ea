import { guideEntry as guide } from './entry.ts'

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
    'Your inbox and the mails in it',
    'Write drafts',
    'Do I have new mail from the bank?; Draft a reply to the last mail from Tom',
  ),
  guide(
    'music',
    'Apple Music and Spotify',
    'What is playing; your playlists',
    'Play and pause music',
    "What's this song?; Play my running playlist",
  ),
  guide(
    'maps',
    'Places and routes',
    'Places near you; travel times',
    '',
    'How long does it take to the airport?; Where is the next pharmacy?',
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

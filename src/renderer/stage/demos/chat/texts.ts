/**
 * Holds the fixed wording of the chat demo, apart from its drawing and its script. Some of these
 * lists are also read by position or by name, so an edit can change more than words.
 */
export const GPT_ASK = 'Brief me on my inbox every morning'

/**
 * Typed in full into the composer, but shown in the task view cut to its first 150 characters.
 */
export const AUTOMATION_PROMPT =
  'Every weekday at 8 AM, read my Gmail inbox and write me a short briefing: who is waiting for a reply, what is due today, and anything that looks urgent. Leave out newsletters, and never send anything yourself.'

export const REPLY =
  'Done. I will read your inbox every weekday morning and write you a short briefing. You can change or stop it at any time.'

/**
 * Keep the order in step with NAV_ICONS in the mock.
 */
export const NAV = ['New chat', 'Search chats', 'Library', 'Projects'] as const

export const CHATS = [
  'Trip to Porto in May',
  'Cover letter, second draft',
  'Why bread dough collapses',
  'Names for a book club',
  'Split the rent fairly',
]

export const CHIPS = ['Write', 'Plan', 'Learn', 'Summarize']

/**
 * The second entry is the one the dialog shows as selected.
 */
export const TABS = ['General', 'Apps & Connectors', 'Data', 'Security']

/**
 * The dialog ignores `connected` on the Gmail entry.
 */
export const CONNECTORS = [
  { icon: 'gmail', name: 'Gmail', about: 'Search and read your email, draft replies', connected: false },
  {
    icon: 'googlecalendar',
    name: 'Google Calendar',
    about: 'See your schedule, find free time',
    connected: false,
  },
  { icon: 'googledrive', name: 'Google Drive', about: 'Search and reference your files', connected: true },
  { icon: 'github', name: 'GitHub', about: 'Reference your repositories and issues', connected: false },
  { icon: 'notion', name: 'Notion', about: 'Search your workspace pages', connected: false },
]

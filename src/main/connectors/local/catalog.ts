/*
 * Lists the sources that exist on the Mac itself as catalog entries, and gives none on other
 * systems. `source` expands a short row into a full entry, taking tool prefixes from `NAMESPACES`
 * and the write flag from the tool definitions, while `FILES_SOURCE` comes ready-made and goes
 * last.
 */
import type { SystemName } from '../../../platform/operating-system.ts'
import type { ConnectorCatalogEntry } from '../../../shared/connectors/catalog-entry.ts'
import { FILES_SOURCE } from '../files/files-source.ts'
import { LOCAL_SOURCE_TOOLS } from './tools/tools.ts'

/** The prefixes of the tools, where they differ from the source's id. */
const NAMESPACES = new Map([
  ['calendar', ['calendar', 'reminders']],
  ['music', ['music', 'spotify']],
])

/**
 * `hotTools` is split at spaces but `topics` at a comma with a space, so "phone number" stays one
 * topic. `noWrites` is set unless some tool of the source says `readOnlyHint: false`; a source
 * without listed tools gets it too.
 */
const source = (id: string, name: string, hotTools: string, topics: string): ConnectorCatalogEntry => ({
  id,
  name,
  icon: id,
  group: 'mac',
  endpoint: `local:${id}`,
  authModes: ['local'],
  local: true,
  hotTools: hotTools.split(' '),
  topicWords: topics.split(', '),
  namespaces: NAMESPACES.get(id) ?? [id],
  ...(!LOCAL_SOURCE_TOOLS.get(id)?.some(({ annotations }) => annotations?.readOnlyHint === false) && {
    noWrites: true,
  }),
})

/**
 * The first argument is also the key into `NAMESPACES` and `LOCAL_SOURCE_TOOLS`, so a changed id
 * must change there as well.
 */
const LOCAL_SOURCE_CATALOG: readonly ConnectorCatalogEntry[] = [
  source(
    'calendar',
    'Calendar',
    'calendar_list_events calendar_search reminders_list',
    'calendar, event, meeting, appointment, schedule, agenda, free, busy, reminder',
  ),
  source('contacts', 'Contacts', 'contacts_search', 'contact, phone number, address, birthday, person'),
  source('notes', 'Notes', 'notes_search notes_read', 'note, notes, apple notes'),
  source('messages', 'Messages', 'messages_recent messages_send', 'message, text, imessage, sms'),
  source('mail', 'Mail', 'mail_search mail_read', 'mail, email, inbox, draft'),
  source('music', 'Music and Spotify', 'music_play spotify_play', 'music, song, album, playlist, spotify'),
  source('maps', 'Maps', 'maps_search maps_travel_time', 'place, route, directions, travel time, nearby'),
  source('obsidian', 'Obsidian', 'obsidian_search obsidian_read', 'obsidian, vault, note'),
]

/** The catalog entries of the sources on this computer. Only macOS has any. */
export const localSourceCatalog = (system: SystemName): readonly ConnectorCatalogEntry[] =>
  system === 'darwin' ? [...LOCAL_SOURCE_CATALOG, FILES_SOURCE] : []

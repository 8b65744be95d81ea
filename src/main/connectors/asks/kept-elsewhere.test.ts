/*
 * Checks which asks are left to the planner because another connected service may hold the user's
 * calendar or notes. Each row gives an ask, the ids of the connected services and the expected
 * result, and runs against a small fake host. The same row then runs with all connections in need
 * of a new sign-in, where the result has to be false.
 */
import { expect, it } from 'vitest'
import { CONNECTOR_CATALOG } from '../../../shared/connectors/catalog/catalog.ts'
import type { ConnectorConnection } from '../../../shared/connectors/connection.ts'
import { localSourceCatalog } from '../local/catalog.ts'
import { customEntry } from '../servers/server-store.ts'
import { isKeptElsewhere } from './kept-elsewhere.ts'

const added = (id: string, name: string) =>
  customEntry({ id, name, endpoint: 'https://dav.example.com/mcp', auth: 'none' })!
/**
 * The two added servers differ in name: "Team Calendar" counts as a calendar by its name, and
 * "Shop" does not.
 */
const CATALOG = [
  ...CONNECTOR_CATALOG,
  ...localSourceCatalog('darwin'),
  added('customteam', 'Team Calendar'),
  added('customshop', 'Shop'),
]

// The local source itself doesn't count as elsewhere, so "calendar" alone gives false and
// "calendar googlecalendar" gives true. Reminders, contacts and files stay false whatever else is
// connected, because only calendar and notes are shared topics.
it.each<[string, string, boolean]>([
  ["What's my first meeting tomorrow?", 'calendar', false],
  ["What's my first meeting tomorrow?", 'calendar linear gmail files', false],
  ["What's my first meeting tomorrow?", 'calendar googlecalendar', true],
  ["What's my first meeting tomorrow?", 'googlecalendar', true],
  ['Am I free tomorrow at 3?', 'googlecalendar', true],
  ['Am I free tomorrow at 3?', 'calendar customteam', true],
  ['Am I free tomorrow at 3?', 'calendar customshop', false],
  ['What are my reminders?', 'calendar googlecalendar', false],
  ["What's Mara's phone number?", 'contacts googlecalendar obsidian', false],
  ['Find my notes about pricing', 'notes', false],
  ['Find my notes about pricing', 'notes obsidian', true],
  ['Find my notes about pricing', 'obsidian', true],
  ['Find my notes about pricing', 'notion linear', true],
  ['Find the pricing PDF', 'files obsidian notion', false],
])('with "%s" and %s connected, leaves it to the planner: %s', (ask, services, expected) => {
  const host = (needsReauth: boolean) => ({
    // An id that the catalog lacks gives undefined, which the code under test treats as no match.
    entry: (service: string) => CATALOG.find(({ id }) => id === service),
    connections: () =>
      services
        .split(' ')
        .map(
          (service) => ({ service, needsReauth }) as Partial<ConnectorConnection>,
        ) as ConnectorConnection[],
  })
  expect(isKeptElsewhere(ask, host(false))).toBe(expected)
  expect(isKeptElsewhere(ask, host(true))).toBe(false)
})

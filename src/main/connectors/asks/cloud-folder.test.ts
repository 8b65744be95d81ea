/*
 * Runs hasCloudFolder over a table of questions. The catalog is the real one, so the words that
 * name a service come from there, while connections and folders are made up for each row.
 */
import type { Dirent } from 'node:fs'
import { posix } from 'node:path'
import { expect, it } from 'vitest'
import { CONNECTOR_CATALOG } from '../../../shared/connectors/catalog/catalog.ts'
import type { ConnectorConnection } from '../../../shared/connectors/connection.ts'
import { hasCloudFolder } from './cloud-folder.ts'

/**
 * Names are compared up to the first hyphen and in lower case: "OneDrive-Harbour" counts as
 * "onedrive".
 */
const CLOUDS = ['Dropbox', 'OneDrive-Harbour', 'GoogleDrive-ada@a.example']

// Outlook names the same service as OneDrive but matches no folder. Google Drive is refused
// although its folder is there, and Box has none.
it.each<[string, string, boolean, object?]>([
  ['Which files are in my Dropbox', 'dropbox', true],
  ['Which files are in my Dropbox', 'dropbox', false, { clouds: [] }],
  ['Which files are in my Dropbox', 'dropbox', false, { connected: 'dropbox' }],
  ['Which files are in my Dropbox', 'dropbox', true, { connected: 'linear' }],
  ['Share my Dropbox folder with Mara', 'dropbox', false, { verb: 'write' }],
  ['Find the budget in OneDrive', 'microsoft', true],
  ['Which mails came in Outlook?', 'microsoft', false],
  ['Which files are in my Google Drive?', 'googledrive', false],
  ['Which files are in my GoogleDrive?', 'googledrive', false],
  ['Which files are in Box?', 'box', false],
])('"%s", of %s, is about a folder on this Mac: %s %o', async (ask, service, expected, more = {}) => {
  // A row's own options come last and win. The empty connected matches no service id.
  const { clouds, connected, verb } = { clouds: CLOUDS, connected: '', verb: 'read' as const, ...more }
  const found = await hasCloudFolder(
    { id: 'ask', ask, service, verb },
    {
      os: { path: posix, homeFolder: '/Users/ada' },
      host: {
        entry: (id) => CONNECTOR_CATALOG.find((entry) => entry.id === id),
        connections: () => [{ service: connected } as ConnectorConnection],
      },
      folders: {
        // Any other path lists nothing, so the rows that expect true also check where the code
        // looks.
        entries: async (folder) =>
          (folder === '/Users/ada/Library/CloudStorage' ? clouds : []).map((name) => ({ name }) as Dirent),
      },
    },
  )
  expect(found).toBe(expected)
})

import type { ReadChoice } from '../../../shared/connectors/views.ts'
import type { ConnectorHost } from '../contract/connector-host.ts'
import type { LocalSources } from '../contract/local-sources.ts'

/** What the user and macOS let Jarn read of the sources that need Full Disk Access, by their ids. */
export async function readChoicesOf(
  entries: ReturnType<ConnectorHost['catalogEntries']>,
  messagesRead: LocalSources['messagesRead'] | undefined,
): Promise<Record<string, ReadChoice> | undefined> {
  if (!entries.some(({ id }) => id === 'messages')) return undefined
  const messages = await messagesRead?.().catch(() => undefined)
  // Mails are read whenever their source is connected.
  return messages && { messages, mail: { ...messages, on: true } }
}

import type { ConnectorView } from '../../../shared/connectors/views.ts'
import { stateOf } from './tile.ts'

export type ReadChoiceAction = 'on' | 'off' | 'settings'

export interface ReadChoiceRow {
  title: string
  copy: string
  buttons: { label: string; action: ReadChoiceAction }[]
}

const ALLOW = 'Allow Full Disk Access for Jarn in System Settings. If you just did, quit and reopen Jarn.'
const OPEN_SETTINGS = { label: 'Open Settings', action: 'settings' } as const

/** The choice to let Jarn read the user's messages, or the access that it lacks for all of their mails. */
export function readChoiceRow(view: ConnectorView): ReadChoiceRow | undefined {
  const { readChoice, service } = view
  if (!readChoice || stateOf(view) !== 'connected') return undefined
  if (service === 'mail') {
    if (readChoice.fullDiskAccess === 'granted') return undefined
    return {
      title: 'Find all my mails',
      copy: `Jarn finds only the newest mails, and none in a large inbox. ${ALLOW}`,
      buttons: [OPEN_SETTINGS],
    }
  }
  const title = 'Read my messages'
  const turnOff = { label: 'Turn off', action: 'off' } as const
  if (!readChoice.on) {
    return {
      title,
      copy: 'Off. Jarn can only send messages, and asks first. Turn this on to let Jarn read your recent messages. It needs Full Disk Access.',
      buttons: [{ label: 'Turn on', action: 'on' }],
    }
  }
  if (readChoice.fullDiskAccess === 'granted')
    return { title, copy: 'On. Jarn can read your recent messages.', buttons: [turnOff] }
  return {
    title,
    copy: `On, but Jarn can't read them yet. ${ALLOW}`,
    buttons: [OPEN_SETTINGS, turnOff],
  }
}

export interface ChangedToolsRow {
  title: string
  copy: string
  names: string[]
}

const MAX_NAMED = 3

/** The tools that are hidden from the model until the user accepts their new descriptions. */
export function changedToolsRow(view: ConnectorView): ChangedToolsRow | undefined {
  const names = view.connection?.changedTools ?? []
  if (names.length === 0) return undefined
  const more = names.length > MAX_NAMED ? ` +${names.length - MAX_NAMED}` : ''
  // Jarn also holds a tool that is new, for example for a link to another site in its description.
  const [title, why] =
    names.length === 1
      ? [
          '1 tool to check',
          'Its description has changed or looks unusual, so Jarn hides it until you allow it.',
        ]
      : [
          `${names.length} tools to check`,
          'Their descriptions have changed or look unusual, so Jarn hides them until you allow them.',
        ]
  return { title, copy: `${names.slice(0, MAX_NAMED).join(', ')}${more}. ${why}`, names: [...names] }
}

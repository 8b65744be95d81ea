/*
 * Shows the connections window in its various states against services that are played in the page.
 * `Sample` sets up the answers of the main process and then renders the real `Connections`, which
 * asks for the pending request and so learns what to open. States that no request can reach are
 * played by hand, by typing into the search or pressing a button.
 */
import { useState } from 'react'
import { Connections } from '../../../../src/renderer/connections/connections.tsx'
import { playServices, sampleViews } from '../../../../src/renderer/connections/services.testing.ts'
import {
  CONNECTIONS_WINDOW_IPC,
  type ConnectionsRequest,
} from '../../../../src/shared/ipc/connections-window.ts'
import { CONNECTORS_IPC } from '../../../../src/shared/ipc/connectors.ts'
import { IPC_DOMAIN } from '../../../../src/shared/ipc/ipc.ts'
import type { ControlSample } from './control-sample.ts'

const { connectors } = IPC_DOMAIN
const FOUND = {
  key: 'https://mcp.notes.example',
  name: 'Team notes',
  icon: 'mcp',
  host: 'mcp.notes.example',
  sources: ['Claude Desktop', 'Cursor'],
}

function Sample({ request }: { request: ConnectionsRequest | null }) {
  // The initialiser of `useState` runs once, during the first render and before `Connections`
  // renders, so the answers are ready for its first question. An effect would be too late, because
  // effects of children run before those of their parent.
  useState(() => {
    const main = playServices(sampleViews)
    main.answer(connectors, CONNECTIONS_WINDOW_IPC.takePending, () => request)
    main.answer(connectors, CONNECTORS_IPC.connect, () => ({
      ok: false,
      error: 'Jarn could not reach the service. Try again in a moment.',
    }))
    main.answer(connectors, CONNECTORS_IPC.found, () => [FOUND])
  })
  return <Connections />
}

/**
 * `play` is left out altogether when there is none, instead of being set to undefined.
 */
const sample = (request: ConnectionsRequest | null = null, play?: ControlSample['play']): ControlSample => ({
  content: <Sample request={request} />,
  height: 520,
  ...(play && { play }),
})
const service = (id: string) => sample({ show: 'service', service: id })

/**
 * Looks again in each frame, since the services arrive after the first render. It has no time
 * limit: a selector that never matches keeps the sample waiting for good.
 */
async function find<Found extends HTMLElement>(selector: string): Promise<Found> {
  while (!document.querySelector(selector)) await new Promise(requestAnimationFrame)
  return document.querySelector<Found>(selector)!
}

async function search(text: string): Promise<void> {
  const field = await find<HTMLInputElement>('[aria-label="Search services"]')
  // React remembers the last value that was assigned to the field itself and ignores an input
  // event without a change. The setter of the prototype goes around that memory, so the event
  // below counts as typing.
  Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')!.set!.call(field, text)
  field.dispatchEvent(new InputEvent('input', { bubbles: true }))
}

/**
 * 'connections failed' presses Reconnect, which meets the `connect` answer above with `ok: false`.
 */
export const CONNECTIONS: Record<string, ControlSample> = {
  'connections all': sample(),
  'connections failed': sample(null, async () => (await find('[aria-label="Reconnect Notion"]')).click()),
  'connections search': sample(null, () => search('invoice')),
  'connections search without a match': sample(null, () => search('Larkspur Ledger')),
  'connections service': service('linear'),
  'connections service off': service('stripe'),
  'connections messages': service('messages'),
  'connections mail': service('mail'),
  'connections key': service('appstoreconnect'),
  'connections stored key': service('gumroad'),
  'connections own server': service('customgarden'),
  'connections coming soon': service('slack'),
  'connections add server': sample({ show: 'add-server' }),
  'connections preset': sample({ show: 'add-server', url: 'https://mcp.facebook.com/ads' }),
  'connections request': sample({ show: 'request', name: 'Linear' }),
}

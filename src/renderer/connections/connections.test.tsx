/*
 * Runs the whole connections page in a browser against a played main process. Each test gives
 * `open` a list of services, sets answers for the calls it expects, acts through real clicks and
 * keys, and then checks the page and the recorded calls. The list is read anew on each request, so
 * a test changes its array before it lets a reply through. Waiting is done with `soon`, since the
 * page updates after the replies.
 */
import '../shared/theme.css'
import { expect, it, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { soon } from '../../../tests/soon.testing.ts'
import type { ConnectorView } from '../../shared/connectors/views.ts'
import { CONNECTIONS_WINDOW_IPC, type ConnectionsRequest } from '../../shared/ipc/connections-window.ts'
import { CONNECTORS_IPC, type ConnectorOutcome } from '../../shared/ipc/connectors.ts'
import { IPC_DOMAIN } from '../../shared/ipc/ipc.ts'
import { secondClickOn } from '../ui/kit/controls/second-click.testing.ts'
import { Connections } from './connections.tsx'
import { playServices } from './services.testing.ts'

const { connectors, island } = IPC_DOMAIN

/**
 * Without a `connection` the service counts as not connected. Its id is the name in lower case,
 * which is what the recorded calls contain.
 */
const service = (name: string, changes: Partial<ConnectorView> = {}): ConnectorView => ({
  service: name.toLowerCase(),
  name,
  icon: '',
  group: 'planning',
  ...changes,
})
const connection = { id: 'c1', readOnly: true, scopes: [], connectedAt: 1, needsReauth: false }

/** Opens the page on these services, which the test may change afterwards. */
async function open(views: ConnectorView[], request: ConnectionsRequest | null = null) {
  // Copies the array at each request, so later changes by the test are seen while the page never
  // holds the array itself.
  const main = playServices(() => [...views])
  // The request waiting for the window: null opens the plain catalog, and one for a service opens
  // its page at once.
  main.answer(connectors, CONNECTIONS_WINDOW_IPC.takePending, () => request)
  await render(<Connections />)
  // Waits for the first button in a list, because the services arrive after the first render.
  await soon(() => document.querySelector('ul button')).not.toBeNull()
  return main
}
/**
 * Searches by aria-label first and by text only without one. "Connect Linear" therefore finds the
 * button on the card, although that one reads just "Connect".
 */
const button = (name: string) =>
  [...document.querySelectorAll('button')].find(
    (each) => (each.getAttribute('aria-label') ?? each.textContent) === name,
  )
const press = async (name: string) => {
  // Waits for the button first, as it may only appear after a reply.
  await soon(() => button(name)).toBeDefined()
  await userEvent.click(button(name)!)
}
const pageText = () => document.body.textContent

it('connects one service at a time, and calls it done only when the new list agrees', async () => {
  const views = [service('Linear'), service('Asana')]
  const main = await open(views)
  // Two replies that the test settles by hand, so it can look at the page while a connection is
  // still under way.
  const replies = [Promise.withResolvers<ConnectorOutcome>(), Promise.withResolvers<ConnectorOutcome>()]
  const connect = vi.fn().mockReturnValueOnce(replies[0]!.promise).mockReturnValueOnce(replies[1]!.promise)
  main.answer(connectors, CONNECTORS_IPC.connect, connect)

  await press('Connect Linear')
  await soon(pageText).toContain('Finish signing in in your browser')
  // Checked through aria-disabled, as the button stays focusable while it is disabled.
  expect(button('Connect Asana')!.getAttribute('aria-disabled')).toBe('true')
  // The reply says ok, but the list still wants a new sign-in. The page must believe the list and
  // offer to reconnect.
  views[0] = service('Linear', { connection: { ...connection, needsReauth: true } })
  replies[0]!.resolve({ ok: true })
  await soon(() => button('Reconnect Linear')?.textContent).toBe('Reconnect')
  expect(pageText()).not.toContain('Connected Linear')

  await press('Reconnect Linear')
  views[0] = service('Linear', { connection })
  replies[1]!.resolve({ ok: true })
  await soon(pageText).toContain('Connected Linear')
  // Two attempts were made but only the second one really connected, so the window is brought to
  // the front once.
  expect(main.calls(connectors, CONNECTIONS_WINDOW_IPC.focus)).toHaveLength(1)

  // Asana may now be where a double click on Linear ends.
  secondClickOn(button('Connect Asana')!)
  // Gives the page a frame in which a wrongly accepted click would show up as a third call.
  await new Promise(requestAnimationFrame)
  expect(connect).toHaveBeenCalledTimes(2)
})

// Follows a key through a refusal: the secret leaves the field as soon as it is sent, while the
// ordinary field survives.
it('clears a pasted key before it is sent, and keeps the name of the site when it was refused', async () => {
  const fields = [
    { id: 'site', label: 'Site name' },
    { id: 'key', label: 'Key', secret: true },
  ]
  const staticKey = {
    label: 'API key',
    help: 'Make a key.',
    sendsTo: 'Wise',
    revoke: 'link',
    fields,
  } as const
  // Opens straight on the page of the service, where the key form is.
  const main = await open([service('Wise', { staticKey })], { show: 'service', service: 'wise' })
  const field = () => document.querySelector<HTMLInputElement>('[type="password"]')!
  const site = () => document.querySelector<HTMLInputElement>('form [type="text"]')!
  const { promise, resolve } = Promise.withResolvers<ConnectorOutcome>()
  // Left open, so the field can be checked before the answer is known.
  main.answer(connectors, CONNECTORS_IPC.connectWithKey, () => promise)

  // Pressed with both fields empty, to see that the missing one is named and nothing is sent.
  await press('Connect')
  await soon(pageText).toContain('Fill in Site name to connect Wise.')
  await userEvent.fill(site(), 'harbour')
  // The spaces around the key are there to be trimmed. The call below contains it without them.
  await userEvent.fill(field(), ' secret-1 ')
  await press('Connect')
  await soon(() => field().value).toBe('')
  // Fields are sent together as one JSON string, keyed by their ids. A single recorded call also
  // shows that the incomplete attempt sent none.
  expect(main.calls(connectors, CONNECTORS_IPC.connectWithKey)).toEqual([
    [{ service: 'wise', secret: '{"site":"harbour","key":"secret-1"}' }],
  ])
  resolve({ ok: false, error: 'That key did not work.' })
  await soon(pageText).toContain('That key did not work.')
  // After the refusal only the key has to be typed again.
  expect([site().value, field().value]).toEqual(['harbour', ''])
})

it('adds a server by its address, shows what it can do, and forgets it', async () => {
  const views = [service('Linear')]
  const main = await open(views)
  const added = service('Garden', { addedByUser: true, connection: { ...connection, toolCount: 3 } })
  // Plays the main process refusing the first address and accepting the second, so both ways
  // through the form are covered.
  main.answer(connectors, CONNECTORS_IPC.addServer, ({ url }) => {
    if (url !== 'https://mcp.garden.example')
      return { ok: false, error: 'Use an address that starts with https://.' }
    // The server must be in the list before the reply, or the page could not show it when it reads
    // the services again.
    views.push(added)
    return { ok: true, service: 'garden' }
  })
  main.answer(connectors, CONNECTORS_IPC.removeServer, () => {
    views.pop()
    return { ok: true }
  })

  await press('Add a server')
  const address = () => document.querySelector<HTMLInputElement>('[type="url"]')!
  await soon(address).not.toBeNull()
  await userEvent.fill(address(), 'http://10.0.0.1')
  await userEvent.keyboard('{Enter}')
  await soon(pageText).toContain('Use an address that starts with https://.')
  await userEvent.fill(address(), 'https://mcp.garden.example')
  await userEvent.keyboard('{Enter}')
  // Comes from `toolCount` of the added view, so it shows that the page has moved on to the new
  // server.
  await soon(pageText).toContain('Jarn can use 3 tools.')

  await press('Remove')
  const question = () => document.querySelector('[role="alertdialog"]')
  await soon(() => question()?.textContent).toContain('Jarn signs out and forgets this server.')
  // The last button of the question is the one that confirms.
  await userEvent.click(question()!.querySelector('button:last-child')!)
  await soon(() => document.querySelector('[role="dialog"]')).toBeNull()
  // Nothing is removed before the confirmation, and then the right server by its id, once.
  expect(main.calls(connectors, CONNECTORS_IPC.removeServer)).toEqual([['garden']])
})

// Here the reply stays open, as it does while the user signs in elsewhere.
it('ends the sign-in to a server that is being added', async () => {
  const views = [service('Linear')]
  const main = await open(views)
  const { promise, resolve } = Promise.withResolvers<ConnectorOutcome>()
  main.answer(connectors, CONNECTORS_IPC.addServer, () => {
    // The server is listed while its sign-in is still running. The id that Cancel sends can only
    // come from this list, since the reply has not arrived.
    views.push(service('Garden', { addedByUser: true }))
    return promise as Promise<{ ok: false; error: string }>
  })
  // Cancelling is what settles the open reply, and the server is taken off the list first.
  main.answer(connectors, CONNECTORS_IPC.cancelConnect, () => {
    views.pop()
    resolve({ ok: false, error: 'Sign-in was cancelled.' })
    return true
  })
  await press('Add a server')
  await soon(() => document.querySelector('[type="url"]')).not.toBeNull()
  await userEvent.fill(document.querySelector('[type="url"]')!, 'https://mcp.garden.example')
  await userEvent.keyboard('{Enter}')
  await press('Cancel')
  await soon(pageText).toContain('Sign-in was cancelled.')
  expect(main.calls(connectors, CONNECTORS_IPC.cancelConnect)).toEqual([['garden']])
})

// The entry found in another app carries the id of a known service, so Cancel must send that id
// and not the name on show.
it("ends the sign-in to another app's server that Jarn knows", async () => {
  const main = await open([service('Linear'), service('Asana')])
  const found = { key: 'https://mcp.linear.app/mcp', name: 'Tracker', icon: 'mcp', host: 'mcp.linear.app' }
  main.answer(connectors, CONNECTORS_IPC.found, () => [
    { ...found, sources: ['Claude Desktop'], service: 'linear' },
  ])
  const { promise, resolve } = Promise.withResolvers<ConnectorOutcome>()
  main.answer(connectors, CONNECTORS_IPC.connectFound, () => promise as Promise<{ ok: false; error: string }>)
  main.answer(connectors, CONNECTORS_IPC.cancelConnect, () => {
    resolve({ ok: false, error: 'Sign-in was cancelled.' })
    return true
  })
  await press('Add a server')
  await press('Connect Tracker')
  await press('Cancel')
  // Buttons become usable again only once the cancelled reply is in.
  await soon(() => button('Connect Tracker')!.getAttribute('aria-disabled')).not.toBe('true')
  expect(main.calls(connectors, CONNECTORS_IPC.cancelConnect)).toEqual([['linear']])
})

// This entry has no `service`, unlike the one in the test before. The reply names the field that
// is missing, which brings up the form.
it("fills another app's server into the form when it wants a key", async () => {
  const main = await open([service('Linear')])
  const found = { key: 'https://mcp.garden.example', name: 'Garden', icon: 'mcp', host: 'mcp.garden.example' }
  main.answer(connectors, CONNECTORS_IPC.found, () => [{ ...found, sources: ['Cursor'] }])
  const error = 'This server asks for a key. Paste it below.'
  main.answer(connectors, CONNECTORS_IPC.connectFound, () => ({ ok: false, error, field: 'key' }))
  await press('Add a server')
  await soon(() => button('Connect Garden')).not.toBeNull()
  await press('Connect Garden')
  await soon(pageText).toContain(error)
  // The key of the entry is its address, so the user has only the missing key left to paste.
  expect(document.querySelector<HTMLInputElement>('[type="url"]')!.value).toBe(found.key)
})

// Presses the same example twice, first with a connection that fails and then with one that
// succeeds.
it('connects a service before it hands an example to Jarn, and hands over nothing when that fails', async () => {
  const views = [service('Linear')]
  const main = await open(views, { show: 'service', service: 'linear' })
  main.answer(island, 'jarn:island:submitAsk', () => ({ ok: true }))
  main.answer(connectors, CONNECTORS_IPC.connect, () => ({ ok: false, error: 'Sign-in timed out.' }))
  await soon(() => document.querySelector('[role="dialog"] ul button')).not.toBeNull()
  // Takes the wording from the page, so the test does not depend on which examples a service has.
  const ask = document.querySelector('[role="dialog"] ul button')!.textContent
  await press(ask)
  await soon(pageText).toContain('Sign-in timed out.')
  // A failed connection must not pass the example on, or Jarn would be asked about a service it
  // cannot reach.
  expect(main.calls(island, 'jarn:island:submitAsk')).toEqual([])

  // Replaces the earlier answer, and changes the list before it replies ok, as a real connection
  // would.
  main.answer(connectors, CONNECTORS_IPC.connect, () => {
    views[0] = service('Linear', { connection })
    return { ok: true }
  })
  await press(ask)
  await soon(() => main.calls(island, 'jarn:island:submitAsk').map(([text]) => text)).toEqual([ask])
})

it('tells once why a service could not be connected, within its card', async () => {
  // Repeated to make it longer than a card has room for on one line. The trim lets it be found
  // again in the page text as it is.
  const error = 'Linear access is off. You can turn it on in the settings, under Privacy. '.repeat(2).trim()
  const main = await open([service('Linear'), service('Asana')])
  main.answer(connectors, CONNECTORS_IPC.connect, () => ({ ok: false, error }))
  await press('Connect Linear')
  await soon(pageText).toContain(error)
  await new Promise(requestAnimationFrame)
  // Splitting at the message gives two parts when it occurs exactly once. A second copy elsewhere
  // on the page would give three.
  expect(pageText()!.split(error)).toHaveLength(2)
  const line = document.querySelector('li [role="alert"]')!
  // Compares the lower edges, so a long message has to fit inside its card without spilling over.
  expect(line.getBoundingClientRect().bottom).toBeLessThan(line.closest('li')!.getBoundingClientRect().bottom)
})

// Focus has to come back to the very element it left, or a keyboard user would lose their place in
// the list.
it('shows a service by keyboard, and returns the focus to its card', async () => {
  await open([service('Linear'), service('Asana')])
  button('Connect Linear')!.focus()
  await userEvent.keyboard('{Tab}')
  const card = document.activeElement
  // The label of an opener starts with the name, while the action is called "Connect Asana". The
  // match tells which of the two has the focus.
  expect(card?.getAttribute('aria-label')).toMatch(/^Asana/)
  await userEvent.keyboard('{Enter}')
  await soon(() => document.activeElement?.textContent).toBe('All connections')
  // While the page of a service is open, the sidebar cannot be reached by Tab or click.
  expect(document.querySelector('nav')!.inert).toBe(true)
  await userEvent.keyboard('{Escape}')
  await soon(() => document.activeElement).toBe(card)
})

// The second click of the double click happens when the panel may already be open, and must not
// count as a press beside it.
it('keeps the page of a service open after a double click on its card, until a press beside it', async () => {
  await open([service('Linear'), service('Asana')])
  const card = document.querySelector('[aria-label^="Asana"]')!
  const panel = () => document.querySelector('[role="dialog"]')
  await userEvent.dblClick(card)
  await soon(() => document.activeElement?.textContent).toBe('All connections')
  // Near the corner of the window, outside the panel, which is the press that does close it.
  await userEvent.click(document.documentElement, { position: { x: 5, y: 5 } })
  await soon(panel).toBeNull()
  expect(document.activeElement).toBe(card)
})

it('requests a missing service, but none that is there', async () => {
  const main = await open([service('Linear')])
  // Accepted but not sent on, which the page words as "saved".
  main.answer(connectors, CONNECTORS_IPC.request, () => ({ ok: true, sent: false }))
  await userEvent.fill(document.querySelector('input')!, 'Larkspur Ledger')
  await press('Request Larkspur Ledger')
  const name = () => document.querySelector<HTMLInputElement>('[role="dialog"] input')!
  await soon(() => name()?.value).toBe('Larkspur Ledger')
  // Written in lower case, to show that the comparison with the known services ignores case.
  await userEvent.fill(name(), 'linear')
  await soon(pageText).toContain('Linear is already in Jarn.')
  // Must do nothing while the name belongs to a known service. The single call at the end proves
  // it.
  await userEvent.keyboard('{Enter}')
  await userEvent.fill(name(), 'Larkspur Ledger')
  await userEvent.keyboard('{Enter}')
  await soon(pageText).toContain('Your request is saved')
  // `input` records that the name was typed into the form.
  expect(main.calls(connectors, CONNECTORS_IPC.request)).toEqual([
    [{ name: 'Larkspur Ledger', source: 'input' }],
  ])
})

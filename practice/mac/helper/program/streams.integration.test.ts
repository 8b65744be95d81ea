/*
 * Runs the helper's persistent modes as child processes against one practice Mac and checks the
 * lines that they exchange. A test acts as the person through `mac.person`, talks to the helper
 * with `send` and `next`, and asks the Mac itself what really happened. The tests share the Mac
 * with its open apps and permissions, so their order matters, and each opens the app that it needs
 * in front.
 */
import { beforeAll, expect, test } from 'vitest'
import { soon } from '../../../../tests/soon.testing.ts'
import { macForTests } from '../../mac.testing.ts'
import { type Line, startHelper } from '../stream.testing.ts'

const mac = macForTests()
/**
 * The process ids under which the practice Mac runs these apps.
 */
const [NOTES, CHAT, TERMINAL] = [4194307, 4194308, 4194310]

beforeAll(async () => {
  for (const permission of ['accessibility', 'input'] as const)
    await mac.person.call('setPermission', { permission, word: 'granted' })
  // Terminal is opened last and is therefore in front when the first test begins.
  for (const name of ['Notes', 'Terminal']) await mac.person.call('openApp', { name })
})

/**
 * Asks the Mac directly, so that a helper's claim about the front app is checked against another
 * source.
 */
const front = async () => (await mac.ask(['frontapp'])).name

test('sends back an app that comes forward by itself, but not one that the person or Jarn chose', async () => {
  const guard = startHelper(mac, ['focus-guard'])
  await guard.next({ event: 'ready' })
  guard.send({ op: 'watch', on: true })
  guard.send({ op: 'arm', exclude: [], tailMs: 60_000 })
  // Waiting for this line matters: it shows that the guard is armed, with Terminal as the app to
  // return to, before another app comes forward.
  expect(await guard.next({ event: 'armed' })).toMatchObject({ userApp: 'Terminal', userPid: TERMINAL })

  // Nothing was clicked or allowed before this, so to the guard Chat comes forward by itself.
  await mac.person.call('openApp', { name: 'Chat' })
  expect(await guard.next({ event: 'front', pid: CHAT })).toMatchObject({ app: 'Chat' })
  expect(await guard.next({ event: 'refront' })).toMatchObject({
    pid: CHAT,
    restored: true,
    toApp: 'Terminal',
  })
  expect(await front()).toBe('Terminal')

  // The allowance names the process of Notes, which is why the same kind of opening is now
  // accepted as intended.
  guard.send({ op: 'allow', ms: 60_000, pid: NOTES })
  await mac.person.call('openApp', { name: 'Notes' })
  expect(await guard.next({ event: 'accept' })).toMatchObject({ pid: NOTES, why: 'intended' })

  // The guard attributes an app to a click for one second, and a busy machine may handle the click for longer.
  const busy = `addEventListener('click', () => {
    for (const end = Date.now() + 1500; Date.now() < end;);
  }, { capture: true, once: true })`
  // The listener blocks the page for 1.5 seconds, longer than the guard's one second, and `once`
  // limits that to a single click.
  await mac.person.call('run', { script: busy })
  // The dock's button for the chat.
  const { x, y } = (await mac.person.call('run', {
    script: `(({ x, y }) => ({ x: x + 20, y: y + 20 }))(document.querySelector('#dock [aria-label=Chat]').getBoundingClientRect())`,
  })) as { x: number; y: number }
  // The point lies 20 pixels inside the button, since its very corner might miss.
  await mac.person.call('click', { x, y })
  expect(await guard.next({ event: 'input' })).toMatchObject({ kind: 'pointer' })
  expect(await guard.next({ event: 'accept' })).toMatchObject({ pid: CHAT, why: 'input' })
  expect(await front()).toBe('Chat')
  // Armed still, it would send back what the next test opens.
  guard.child.kill()
  // Waits until the process has really gone, because the next test opens apps on the same Mac.
  await guard.ended
})

test('changes a window behind the front one, and reports when the person uses it', async () => {
  // Puts Terminal in front, so that Notes, which is changed below, lies behind it.
  await mac.person.call('openApp', { name: 'Terminal' })
  const { id: windowId } = (await mac.ask(['listwindows'])).windows.find(({ pid }: Line) => pid === NOTES)
  const control = startHelper(mac, ['control'])
  let lastId = 0
  // Picks the answer by its id, so events that arrive in between are not mistaken for it.
  const ask = async (kind: string, more: object = {}) => {
    const id = String(++lastId)
    control.send({ id, request: { kind, pid: NOTES, windowId, ...more } })
    return (await control.next({ id })).result
  }
  expect(await ask('background-probe')).toMatchObject({ status: 'ok', listen: true, window: 'ok' })
  // The index of a row is only valid together with the sequence of the reading that it came from.
  // `change` sends both.
  const { sequence, rows } = await ask('window-inspect')
  const { index: target } = rows.find(({ tag }: Line) => tag === 'textarea')
  const change = (more: object) => ask('mutate', { sequence, target, ...more })

  expect(await change({ action: 'set-value', text: 'Milk' })).toMatchObject({
    status: 'ok',
    receipt: { delivery: 'exact', focusDisturbed: false },
  })
  const { items } = await ask('menu-shortcut', { keys: ['cmd+s'] })
  expect(items).toEqual([{ combo: 'cmd+s', path: ['File', 'Save'], keys: 'cmd+s' }])
  // Passes on the menu path that the lookup above has found for the shortcut.
  await change({ action: 'keys', keys: ['cmd+s'], menuPaths: { 'cmd+s': ['File', 'Save'] } })
  // The label need not be there at once, so the window is inspected until it shows.
  await soon(async () => (await ask('window-inspect')).rows).toContainEqual(
    expect.objectContaining({ label: 'Saved' }),
  )
  // `change` still sends the sequence of the first reading. The window has been changed and
  // inspected since, so the target may no longer be what it was, and the change is refused.
  expect(await change({ action: 'set-value', text: 'Tea' })).toEqual({
    status: 'refused',
    reason: 'stale-sequence',
  })
  // All these changes were made without bringing Notes forward.
  expect(await front()).toBe('Terminal')

  // The watch is set and answered before the person types, so the key press cannot come too early
  // for it.
  await ask('control-watch', { pids: [NOTES] })
  await mac.person.call('openApp', { name: 'Notes' })
  await mac.person.call('typeText', { text: 'x' })
  expect(await control.next({ event: 'user-input' })).toMatchObject({ pid: NOTES, kind: 'key' })

  // Its input ends before the answer is there, as after a command's output.
  control.send({ id: 'last', request: { kind: 'window-inspect', pid: NOTES, windowId } })
  // The helper must finish the request it has already received and only then exit, with code 0.
  control.child.stdin!.end()
  expect(await control.next({ id: 'last' })).toMatchObject({ result: { status: 'ok' } })
  expect(await control.ended).toBe(0)
})

test('the observer answers what the desktop shows, and waits for a change', async () => {
  await mac.person.call('openApp', { name: 'Terminal' })
  const observer = startHelper(mac, ['observe-server'])
  let lastId = 0
  const observe = async (request: object) => {
    const id = `request-${++lastId}`
    observer.send({ id, request })
    return (await observer.next({ id })).result
  }
  // The lengths of the lists must agree, so the two empty objects stand for two further windows of
  // whatever content. The front app's window comes first.
  expect(await observe({ kind: 'windows' })).toMatchObject({
    status: 'ok',
    data: [{ app: 'Terminal' }, {}, {}],
  })
  // The name is written in lower case on purpose, since the observer ignores case. Calculator is
  // not running, which gives an unavailable result instead of ending the observer.
  expect((await observe({ kind: 'terminal', app: 'terminal' })).data.text).toContain('robin ~ %')
  expect(await observe({ kind: 'terminal', app: 'Calculator' })).toMatchObject({ status: 'unavailable' })
  const { version } = await observe({ kind: 'snapshot' })
  // Not awaited yet, because the typing below has to end the wait. Even if the keys arrive before
  // the observer's first look, the version differs and the answer comes.
  const change = observe({ kind: 'wait_for_change', sinceVersion: version, timeoutMs: 10_000 })
  await mac.person.call('typeText', { text: 'ls' })
  const changed = await change
  expect(changed.version).not.toBe(version)
  // The wait ends at the first change, which need not show both letters yet. The final text is
  // therefore polled for.
  await soon.passes(async () => {
    const { data } = await observe({ kind: 'snapshot' })
    expect(data).toContainEqual(expect.objectContaining({ label: 'Command line', value: 'ls' }))
  })
})

// The second case opens another app, because Chat is already in front after the first and opening
// it again need not change the screen.
test.each([
  ['darwin', 'Chat'],
  ['win32', 'Calculator'],
])('the watcher reports where the screen changes: %s', async (system, name) => {
  await mac.person.call('setPermission', { permission: 'screen', word: 'granted' })
  const watcher = startHelper(mac, ['watch', '--fps=6'], { JARN_SYSTEM: system })
  const { bounds } = await watcher.next({ ready: true })
  const { displays } = await mac.ask(['displays'])
  // The watcher gives its bounds as a list of x, y, width and height, and the Mac gives the same
  // display as an object.
  expect(bounds).toEqual([displays[0].x, displays[0].y, displays[0].w, displays[0].h])
  await mac.person.call('openApp', { name })
  // Skips other lines until a complete frame comes, which must name at least one changed area.
  expect((await watcher.next({ status: 'complete' })).dirty.length).toBeGreaterThan(0)
  watcher.child.stdin!.end()
  expect(await watcher.ended).toBe(0)
})

// The two modes word the refusal differently, but share the reason and the exit code.
test.each([
  ['watch', { error: 'screen-recording-denied' }],
  ['eyes', { kind: 'refused', reason: 'screen-recording-denied' }],
])('names the missing permission, and exits with 3: %s', async (mode, line) => {
  await mac.person.call('setPermission', { permission: 'screen', word: 'denied' })
  const helper = startHelper(mac, [mode])
  // The empty pattern takes the very first line, so nothing may be printed before the refusal.
  expect(await helper.next({})).toEqual(line)
  expect(await helper.ended).toBe(3)
})

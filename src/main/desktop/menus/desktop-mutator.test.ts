/*
 * Checks the mutator against a fake helper that answers by the kind of request and records what it
 * was asked. The tests cover how the helper's answers become results, what is looked up before a
 * chord is pressed, how a save is confirmed, and which conditions block every request. The
 * recorded requests matter as much as the results, because a refusal must also mean that no change
 * was sent.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { ControlRequest } from '../../../shared/desktop/helper/streams.ts'
import { createDesktopMutator, type DesktopMutatorDeps, SENT_UNCONFIRMED_NOTE } from './desktop-mutator.ts'

beforeEach(() => void vi.spyOn(console, 'log').mockImplementation(() => {}))

/**
 * The value stands for text read from the window. The expected receipt lacks it, so a receipt that
 * is passed on whole fails the test.
 */
const landed = { status: 'ok', receipt: { delivery: 'exact', focusDisturbed: false, value: 'hunter2' } }

/** A helper that gives each kind of request its answer. */
function fixture(answers: { [kind: string]: unknown }, deps: Partial<DesktopMutatorDeps> = {}) {
  const asked: ControlRequest[] = []
  const ask = async (request: ControlRequest) => {
    asked.push(request)
    // A kind without an entry gets null, which is also what the real transport gives when no
    // helper was reached.
    return answers[request.kind] ?? null
  }
  const mutator = createDesktopMutator({
    os: { name: 'darwin' },
    helperTransport: ask as DesktopMutatorDeps['helperTransport'],
    // Everything is allowed by default, so a test that overrides one of these sees the effect of
    // that one alone.
    backgroundMutationEnabled: () => true,
    axControlAllowed: () => true,
    sleep: async () => {},
    ...deps,
  })
  return { asked, ...mutator }
}

const ofWindow = { pid: 7, windowId: 3 }
const insert = { ...ofWindow, sequence: 1, target: 0, action: 'insert-text', text: 'Milk' }
/**
 * The undefined text overrides the one from insert, so the request carries only keys.
 */
const press = (...keys: string[]) => ({ ...insert, action: 'keys', text: undefined, keys })

// With either answer it is unknown whether the text arrived. The result is therefore ok but not
// retryable, since a second try could type 'Milk' twice.
test.each(['timeout', 'ended'])(
  'a change that may have arrived is not to be done again: %s',
  async (mutate) => {
    const { mutate: change } = fixture({ mutate })
    expect(await change(insert)).toEqual({
      ok: true,
      receipt: { delivery: 'sent-unconfirmed', retryable: false, note: SENT_UNCONFIRMED_NOTE },
    })
  },
)

// An ok answer without a receipt counts like no answer. Some refusal reasons are renamed, such as
// disabled to target-disabled, and the unfamiliar kAXErrorFailure becomes invalid-request. A
// failed delivery keeps its receipt.
test.each<[unknown, object]>([
  [landed, { ok: true, receipt: { delivery: 'exact', focusDisturbed: false } }],
  [null, { ok: false, refusal: 'helper-unavailable' }],
  [{ status: 'ok' }, { ok: false, refusal: 'helper-unavailable' }],
  [
    { status: 'refused', reason: 'secure-field' },
    { ok: false, refusal: 'secure-field' },
  ],
  [
    { status: 'refused', reason: 'disabled' },
    { ok: false, refusal: 'target-disabled' },
  ],
  [
    { status: 'refused', reason: 'not-trusted' },
    { ok: false, refusal: 'accessibility-denied' },
  ],
  [
    { status: 'refused', reason: 'kAXErrorFailure' },
    { ok: false, refusal: 'invalid-request' },
  ],
  [
    { status: 'failed', receipt: { delivery: 'none' } },
    { ok: false, refusal: 'not-delivered', receipt: { delivery: 'none' } },
  ],
])('reports how a change ended, without the window’s content: %o', async (mutate, result) => {
  expect(await fixture({ mutate }).mutate(insert)).toEqual(result)
})

const menu = (...items: unknown[]) => ({ status: 'ok', items })

// Quitting is blocked whether the chord is one string or split into two keys. The German item is
// refused although its label is not English, because its keys are cmd+q. A null item must not hide
// the Send item after it, and a lookup that timed out is refused even though it found the harmless
// File > New.
test.each([
  [press('cmd+q'), null, 'combo-blocked'],
  [press('cmd', 'q'), null, 'combo-blocked'],
  [press('cmd+e'), menu({ combo: 'cmd+e', path: ['Datei', 'Beenden'], keys: 'cmd+q' }), 'needs-user'],
  [press('cmd+d'), menu(null, { combo: 'cmd+d', path: ['Message', 'Send'] }), 'needs-user'],
  [press('cmd+d'), menu({ combo: 'cmd+d', path: ['File', 'New'], timedOut: true }), 'timeout'],
  [press('cmd+d'), { status: 'refused', reason: 'window-not-found' }, 'window-not-found'],
  [press('cmd+d'), 'timeout', 'timeout'],
])('checks what a chord does before pressing it: %o', async (request, shortcut, refusal) => {
  const { mutate, asked } = fixture({ 'menu-shortcut': shortcut, mutate: landed })
  expect(await mutate(request)).toEqual({ ok: false, refusal })
  // The fake would accept the change, so an empty list proves that the check came first.
  expect(asked.filter(({ kind }) => kind === 'mutate')).toEqual([])
})

// The titles are what successive reads return. In the first row the edited mark is gone by the
// third read, so the save is exact. In the second it never goes away. In the third it was never
// there, so nothing can be confirmed and the delivery stays 'sent'.
test.each([
  [['Letter — Edited', 'Letter — Edited', 'Letter'], { delivery: 'exact', readback: 'saved' }],
  [['Letter — Edited'], { delivery: 'posted-unverified', readback: 'not-saved' }],
  [['Letter'], { delivery: 'sent', readback: 'clean' }],
])('verifies that a save took effect: %o', async (titles, receipt) => {
  // The last title is kept and repeated, so reading more often than there are titles still gives
  // an answer.
  const documentState = async () => ({ title: titles.length > 1 ? titles.shift()! : titles[0]! })
  const path = ['File', 'Save']
  const helper = {
    'menu-shortcut': menu({ combo: 'cmd+s', path }),
    mutate: { status: 'ok', receipt: { delivery: 'sent' } },
  }
  const { mutate, asked } = fixture(helper, { documentState })
  expect(await mutate(press('cmd+s'))).toEqual({ ok: true, receipt })
  // The change is the last request, and it carries the menu path that the lookup found for the
  // chord.
  expect(asked.at(-1)).toMatchObject({ menuPaths: { 'cmd+s': path } })
})

// The first three rows each spoil one fact of a working probe. The empty row spoils none, so its
// reason comes from the inspection, which returns no rows.
test.each([
  [{ listen: false }, 'input-monitoring-off'],
  [{ postToPid: false }, 'private-api-unavailable'],
  [{ window: 'minimized' }, 'minimized'],
  [{}, 'nothing-to-inspect'],
])('reports why a window can’t be controlled in the background: %o', async (facts, reason) => {
  const works = { status: 'ok', listen: true, records: true, getWindow: true, postToPid: true, window: 'ok' }
  const { probe } = fixture({
    'background-probe': { ...works, ...facts },
    'window-inspect': { status: 'ok', sequence: 1, rows: [] },
  })
  expect(await probe(ofWindow)).toEqual({ ok: false, reason })
})

test.each<[Partial<DesktopMutatorDeps>, string]>([
  [{ backgroundMutationEnabled: () => false }, 'disabled'],
  [{ os: { name: 'win32' } }, 'unsupported-platform'],
  [{ axControlAllowed: () => false }, 'accessibility-denied'],
])('sends nothing to the helper when it is not allowed: %o', async (deps, refusal) => {
  const { asked, inspect, mutate, watch, probe } = fixture({}, deps)
  // The zero ids and the empty change below still get the refusal of the closed condition, so that
  // is checked before the request's content.
  expect(await inspect({ pid: 0, windowId: 0 })).toEqual({ ok: false, refusal })
  expect(await mutate({})).toEqual({ ok: false, refusal })
  expect(await probe(ofWindow)).toEqual({ ok: false, reason: refusal })
  // A watch has no refusal to report, so it only says that nothing is being watched.
  expect(await watch([7])).toEqual({ ok: false, tap: false, syntheticFocus: false })
  expect(asked).toEqual([])
})

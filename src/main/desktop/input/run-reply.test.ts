/*
 * Feeds raw helper replies and run errors through the normalizers, and element rows through the
 * act gate's formatters, comparing the complete result each time. Replies take two paths: printed
 * JSON is filtered field by field, while a failed run is either read for a printed reason or named
 * after its verb and exit. The cases are plain data and share no state, so their order doesn't
 * matter.
 */
import { expect, test } from 'vitest'
import { HelperRunError } from '../helper/run-result.ts'
import { axGateNote, axRowFlags } from './act-gate.ts'
import { type AxRunReply, failedAxRun, normalizeAxReply } from './run-reply.ts'

test('keeps only the valid fields of a helper’s reply', () => {
  const reply = normalizeAxReply('clickat', {
    ok: true,
    method: '',
    focused: false,
    via: 'a means with quite a long name',
    hit: { role: 'AXButton!', label: ' Save\n as ' },
    underlying: { role: '?!', label: 'x' },
    changed: 'yes',
    atEdge: true,
    scroll: { axis: 'z', before: 0, after: 1 },
    mismatch: 'colour',
    covered: false,
    pid: 7,
  })
  // `via` is cut to its first 20 characters. `toEqual` ignores keys that are undefined, which is
  // what an invalid field such as `changed: 'yes'` becomes.
  expect(reply).toEqual({
    ok: true,
    fieldFocused: false,
    via: 'a means with quite a',
    hit: { role: 'axbutton', label: 'Save as' },
    atEdge: true,
  })
})

// Only a literal `ok: true` counts as success, and then a stray `error` is dropped. `verified:
// false` turns success into failure for `typefocus` but not for `pressat`.
test.each<[verb: string, raw: unknown, reply: AxRunReply]>([
  ['keys', {}, { ok: false, error: 'ax-failed' }],
  ['keys', [], { ok: false, error: 'ax-failed' }],
  ['keys', { ok: 'yes', error: 'no-window' }, { ok: false, error: 'no-window' }],
  ['keys', { ok: true, error: 'none' }, { ok: true }],
  ['pressat', { ok: true, verified: false }, { ok: true, verified: false }],
  [
    'typefocus',
    { ok: true, verified: false },
    {
      ok: false,
      verified: false,
      error: 'text-not-applied',
      evidence: 'keystrokes were sent but the target document text did not change',
    },
  ],
])('reads the reply of "%s" %j', (verb, raw, reply) => {
  expect(normalizeAxReply(verb, raw)).toEqual(reply)
})

// `left_click_drag` has underscores, which the verb pattern rejects, so the message says
// "command". A killed run reports the timeout even if it printed a reason.
test.each<[verb: string, error: unknown, reply: AxRunReply]>([
  ['left_click_drag', new HelperRunError('', { killed: true }), { ok: false, error: 'ax command timed out' }],
  ['typeraw', new HelperRunError('', { killed: true }), { ok: false, error: 'ax typeraw timed out' }],
  ['typeraw', new HelperRunError('', { code: 2 }), { ok: false, error: 'ax typeraw exited 2' }],
  ['keys', new HelperRunError('', { code: 'ENOENT' }), { ok: false, error: 'ax keys failed (ENOENT)' }],
  ['keys', new SyntaxError('no JSON'), { ok: false, error: 'ax-spawn-failed' }],
  [
    'pressat',
    new HelperRunError('', { code: 1, stdout: ' {"error":"covered","covered":true}\n' }),
    { ok: false, error: 'covered', covered: true },
  ],
  [
    'pressat',
    new HelperRunError('', { killed: true, stdout: '{"error":"covered"}' }),
    { ok: false, error: 'ax pressat timed out' },
  ],
])('reports why "%s" failed: %o', (verb, error, reply) => {
  expect(failedAxRun(error, verb)).toEqual(reply)
})

test('names an element for the helper, and describes a mismatch', () => {
  const row = { tag: 'button', label: 'Send\r\nnow', bbox: { x: 1.26, y: -2, w: 30, h: 9.99 } }
  // The line break collapses to one space and the frame is rounded to tenths: 1.26 gives 1.3 and
  // 9.99 gives 10.
  expect(axRowFlags(row)).toEqual(['--row-tag=button', '--row-label=Send now', '--row-frame=1.3,-2,30,10'])
  // A box of zero width yields no frame flag, while an empty label is still passed.
  expect(axRowFlags({ label: '', bbox: { x: 0, y: 0, w: 0, h: 4 } })).toEqual(['--row-label='])

  const underlying = { role: 'axbutton', label: 'Delete' }
  expect(axGateNote({ ok: false, error: 'target-mismatch', mismatch: 'label', underlying }, row)).toBe(
    'act gate label: asked button "Send now"; UIA under the point axbutton "Delete"; refused (target-mismatch)',
  )
  expect(axGateNote({ ok: true, mismatch: 'role', via: 'input' })).toBe(
    'act gate role: asked no row named; UIA under the point unknown; real pointer input at the point, no pattern',
  )
  // Without a mismatch there is nothing to note, even for real pointer input.
  expect(axGateNote({ ok: true, via: 'input' }, row)).toBeNull()
})

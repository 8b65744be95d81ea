/*
 * Pins down what the parser accepts and how it refuses, through `parseActions` alone, so
 * normalizing and chord detection are covered along the way. One table pairs a single raw action
 * with its parsed form, the other a whole raw list with its error code.
 */
import { expect, test } from 'vitest'
import { MAX_ACTIONS, parseActions, WAIT_DOWNLOAD_DEFAULT_MS, WAIT_MAX } from './parse.ts'

// A wait of '99999' shows three rules at once: numeric text is converted, the value is cut to
// `WAIT_MAX`, and the `expect` beside a wait is dropped.
test.each([
  [{ paste: '' }, { key: 'cmd+v' }],
  [
    { focus: ' W3 ', expect: { text: 'a' } },
    { wait: 50, expect: { text_has: 'a' } },
  ],
  [{ press: ' Cmd + S ' }, { key: 'Cmd + S' }],
  [{ press: 'Delete' }, { press: { label_has: 'Delete' } }],
  [{ press: 'Sign-up' }, { press: { label_has: 'Sign-up' } }],
  [{ press: '×' }, { press: { label_has: '×' } }],
  [{ press: 'NumpadEnter' }, { key: 'NumpadEnter' }],
  [{ press: 'shift-tab' }, { key: 'shift+tab' }],
  [{ key: 'command return' }, { key: 'command+return' }],
  [{ press: 'AXButton "Save"' }, { press: { role: 'AXButton', label_has: 'Save' } }],
  [{ press: 'AXLink', title: 'Docs' }, { press: { role: 'AXLink', label_has: 'Docs' } }],
  [{ press: { role: 'tab', name: ' Home ' } }, { press: { role: 'tab', label_has: 'Home' } }],
  [{ click: 'Return' }, { press: { label_has: 'Return' } }],
  [{ action: 'click', target: 'OK', why: 'x' }, { press: { label_has: 'OK' } }],
  [{ action: 'Press', key: ' tab ' }, { key: 'tab' }],
  [{ wait: '99999', expect: { text_has: 'a' } }, { wait: WAIT_MAX }],
  [
    { until: { element: 'Done' }, ms: 300 },
    { until: { element: { label_has: 'Done' } }, ms: 300 },
  ],
  [{ wait_download: '.pdf' }, { wait_download: { ext: '.pdf', ms: WAIT_DOWNLOAD_DEFAULT_MS } }],
  [{ wait_download: '~/Desktop', ms: 5 }, { wait_download: { dir: '~/Desktop', ms: 5 } }],
  [{ action: 'wait_download', ext: 'csv', ms: 5 }, { wait_download: { ext: '.csv', ms: 5 } }],
])('parses %j', (raw, action) => {
  expect(parseActions([raw])).toEqual({ ok: true, actions: [action] })
})

// The number in a code is the action's place, counted from 0: in the second faulty list 'return'
// stands after a valid wait, hence `bad_action:1`.
test.each([
  [[], 'no_actions'],
  [Array(MAX_ACTIONS + 1).fill({ wait: 1 }), 'too_many_actions'],
  [[{ wait: 1 }, 'return'], 'bad_action:1'],
  [[{ key: 'a', type: 'b' }], 'unsupported_action:0:key+type'],
  [[{ action: 'drag', to: 1 }], 'unsupported_action:0:drag'],
  [[{ key: 'a', repeat: 2 }], 'unsupported_action:0:repeat'],
  [[{ wait: 1, expect: { colour: 'red' } }], 'bad_action:0'],
  [[{ wait: -1 }], 'bad_action:0'],
  [[{ press: {} }], 'bad_action:0'],
  [[{ wait_download: { ext: '../x' } }], 'bad_action:0'],
  [[{ dialog_file: 'a\0b' }], 'bad_action:0'],
])('refuses list %# as a whole', (raw, error) => {
  // Compares the whole result, so a valid action beside the faulty one must not come back either.
  expect(parseActions(raw)).toEqual({ ok: false, error })
})

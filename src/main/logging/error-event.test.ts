/*
 * Feeds the scrubber events and breadcrumbs that mix useful facts with personal text, and checks
 * what is left.
 */
import { expect, test } from 'vitest'
import { type ErrorEvent, scrubBreadcrumb, scrubEvent } from './error-event.ts'

test('an event keeps only what is needed to find the fault', () => {
  // `pre_context` has 13 entries, of which the first 10 stay; the number in `post_context` becomes
  // an empty string, so the lines keep their places. The context `mail` is not on the allowed
  // list, `app` has no facts, and the `NaN` column is not finite, so all three go.
  const event = {
    request: { url: 'https://x.test' },
    server_name: 'annas-mac',
    threads: {},
    user: { id: 'user-1', email: 'anna@mail.example.com' },
    extra: { exitCode: 1, said: 'two words' },
    tags: { 'jarn.where': 'updater.error', note: 'two words', gone: null },
    contexts: {
      os: { name: 'macOS', kernel: 'some text' },
      device: { name: "Anna's Mac", arch: 'arm64' },
      mail: { a: 1 },
      app: {},
    },
    logentry: { message: 'open /Users/anna/x', params: ['secret'] },
    exception: {
      values: [
        {
          type: 'Error',
          value: 'password=hunter2',
          stacktrace: {
            frames: [
              {
                filename: '/Users/anna/app/main.js',
                lineno: 4,
                colno: Number.NaN,
                context_line: 'run()',
                pre_context: [...Array(12).fill('line'), 5],
                post_context: [5],
                vars: { password: 'hunter2' },
              },
            ],
          },
        },
      ],
    },
    fingerprint: ['jarn', 'a@mail.example.com'],
  }
  // Compares the whole event, so an extra field fails the test; keys set to undefined, such as
  // `breadcrumbs` here, don't count.
  expect(scrubEvent(event as ErrorEvent)).toEqual({
    user: { id: 'user-1' },
    extra: { exitCode: 1 },
    tags: { 'jarn.where': 'updater.error' },
    contexts: { os: { name: 'macOS', kernel: 'some text' }, device: { arch: 'arm64' } },
    logentry: { message: 'open ~/[path-redacted]' },
    exception: {
      values: [
        {
          type: 'Error',
          value: 'password=[redacted]',
          stacktrace: {
            frames: [
              {
                filename: '~/[path-redacted]',
                lineno: 4,
                context_line: 'run()',
                pre_context: Array(10).fill('line'),
                post_context: [''],
              },
            ],
          },
        },
      ],
    },
    fingerprint: ['jarn', '[email-redacted]'],
  })
})

test('keeps the newest breadcrumbs, without their links’ parameters', () => {
  const breadcrumbs = Array.from({ length: 40 }, (_, i) => ({ category: 'fetch', message: `${i}` }))
  // The console crumb is dropped before the list is cut to 30, so crumbs 10 to 39 stay; cutting
  // first would leave 29.
  const kept = scrubEvent({
    breadcrumbs: [...breadcrumbs, { category: 'console', message: 'said' }],
  }).breadcrumbs
  expect(kept?.map(({ message }) => message)).toEqual(breadcrumbs.slice(10).map(({ message }) => message))

  // `url` loses its query and fragment, `from` shrinks to its file name, `to` can't be parsed and
  // is removed, and `status` is not treated as a link.
  const data = {
    url: 'https://api.test/items?token=1#a',
    from: 'file:///Users/anna/app/island.html?x=1',
    to: 'not a link',
    status: 200,
  }
  expect(scrubBreadcrumb({ category: 'navigation', data })).toEqual({
    category: 'navigation',
    data: { url: 'https://api.test/items', from: 'island.html', status: 200 },
  })
})

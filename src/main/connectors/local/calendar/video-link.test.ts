/*
 * Checks which address, if any, counts as an event's meeting link. Each row names a case, gives
 * the event's fields and states the address expected, or undefined where no link may be found.
 */
import { expect, it } from 'vitest'
import { findVideoLink } from './video-link.ts'

const JOIN = 'https://acme.zoom.us/j/81?pwd=a'

it.each<[string, object, string | undefined]>([
  ['in parentheses, before a full stop', { notes: `Join us (${JOIN}).` }, JOIN],
  [
    'after a recording and a help page',
    { notes: `https://acme.zoom.us/rec/share/x https://support.zoom.us/hc ${JOIN}` },
    JOIN,
  ],
  [
    'after the address of a document',
    { url: 'https://example.com/agenda', notes: `<a href="${JOIN}">Join</a>` },
    JOIN,
  ],
  [
    'in the place before the one in the notes',
    { location: JOIN, notes: 'https://meet.google.com/abc-defg-hij' },
    JOIN,
  ],
  ['without encryption', { notes: JOIN.replace('https', 'http') }, undefined],
  [
    'of a site that only looks like a service',
    { notes: 'https://zoom.us.example.com/j/1 https://zoom.us@example.com/j/1' },
    undefined,
  ],
  ['of the service itself', { notes: 'We meet on https://zoom.us/' }, undefined],
])('finds the link to a video meeting %s', (_case, row, url) => {
  // A null result becomes undefined here, which is what the rows without a link expect under the
  // strict `toBe`.
  expect(findVideoLink({ ...row })?.url).toBe(url)
})

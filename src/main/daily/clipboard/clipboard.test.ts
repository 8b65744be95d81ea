/*
 * Covers the sorting of copied texts, the history that keeps them and the watch that notices them.
 * The watch tests share a fake clipboard: they change its text, formats and count, then move fake
 * time past the next look. Those timers are global, so each such test stops its watch and restores
 * the real ones at the end.
 */
import { expect, it, vi } from 'vitest'
import type { ClipboardItem } from '../../../shared/daily/clipboard.ts'
import { withClipboardBorrow } from '../../desktop/input/clipboard-borrow.ts'
import { categorizeClipboardText } from './category.ts'
import { createClipboardHistory } from './history.ts'
import { createClipboardWatch } from './watch.ts'
import { windowsClipboardState } from './windows-state.ts'

// Many rows sit just beside a rule. The slash with 500 letters is 501 characters long, one too
// many for a path, and Let or Go with a capital is prose where let or go would be code.
it.each([
  ['https://example.com/a?b=c', 'url'],
  ['see https://example.com', 'text'],
  ['https://example.com\nhttps://example.org', 'text'],
  ['~/notes/today.md', 'path'],
  ['/usr/bin', 'path'],
  ['C:\\Users\\Ada', 'path'],
  ['\\\\server\\share', 'path'],
  ['~/', 'text'],
  ['//comment', 'text'],
  [`/${'a'.repeat(500)}`, 'text'],
  ['{"a": 1}', 'code'],
  ['{not json}', 'text'],
  ['let x = 1', 'code'],
  ['Let me know when you are there.', 'text'],
  ['git push --force', 'code'],
  ['Go on without me', 'text'],
  ['SELECT name FROM users', 'code'],
  ['items.map((item) => item.id)', 'code'],
  ['TypeError: x\n    at run (file.js:3:14)', 'code'],
  ['', 'text'],
])('sorts %j under "%s"', (text, category) => {
  expect(categorizeClipboardText(text)).toBe(category)
})

function historyOf(...texts: string[]) {
  // Gathers the list from each change, so the last element is what a listener saw most recently.
  const seen: (readonly ClipboardItem[])[] = []
  const write = vi.fn(async (text: string) => ({ ok: text !== 'locked' }))
  const history = createClipboardHistory({ write, onChange: (items) => seen.push(items) })
  for (const [at, text] of texts.entries()) history.add(text, at)
  const idOf = (text: string) => history.list().find((item) => item.text === text)?.id ?? ''
  return { history, seen, write, idOf, texts: () => history.list().map(({ text }) => text) }
}

it('keeps each text once, the newest first, and finds it by its words and kind', () => {
  // The second copy of one moves it to the front instead of adding an entry, and the blank text
  // adds none.
  const { history, texts, idOf, seen } = historyOf('one', 'https://two.example', 'one', ' ')
  expect(texts()).toEqual(['one', 'https://two.example'])
  expect(history.list({ query: ' TWO ' })).toHaveLength(1)
  expect(history.list({ category: 'url' })).toHaveLength(1)
  history.pin(idOf('one'), true)
  expect(history.list({ category: 'pinned' }).map(({ text }) => text)).toEqual(['one'])
  // Clearing spares the pinned entry, while forget further down empties the list with the pin
  // still set.
  history.clear()
  expect(texts()).toEqual(['one'])
  expect(history.remove('gone')).toBe(false)
  history.add('two')
  expect(history.remove(idOf('two'))).toBe(true)
  history.forget()
  expect(seen.at(-1)).toEqual([])
})

it('drops the oldest entries, but no pinned one', () => {
  const { history, texts, idOf } = historyOf('first', 'second')
  history.pin(idOf('first'), true)
  // Sixty more texts push out second. Fifty unpinned entries and the pinned one make 51.
  for (let n = 0; n < 60; n++) history.add(`${n}`)
  expect(texts()).toContain('first')
  expect(texts()).not.toContain('second')
  expect(texts()).toHaveLength(51)
})

it('copies an entry back, and says why it could not', async () => {
  const { history, write, idOf } = historyOf('one', 'locked')
  expect(await history.copyBack(idOf('one'))).toEqual({ ok: true })
  expect(write).toHaveBeenCalledWith('one')
  // Both a refused write and an unknown id resolve with ok false; neither rejects.
  expect(await history.copyBack(idOf('locked'))).toMatchObject({ ok: false, error: expect.any(String) })
  expect(await history.copyBack('gone')).toMatchObject({ ok: false })
})

function watchOf(given: Partial<Parameters<typeof createClipboardWatch>[0]> = {}) {
  vi.useFakeTimers()
  const copied: string[] = []
  const held = { text: 'from before', changeCount: 1, types: ['text'], idle: 0, allowed: true }
  const state = vi.fn(async () => ({
    changeCount: held.changeCount,
    types: held.types,
    field: 'absent' as const,
  }))
  const readText = vi.fn(async () => held.text)
  const watch = createClipboardWatch({
    clipboard: { readText },
    bridge: { state },
    power: { idleSeconds: () => held.idle },
    isAllowed: () => held.allowed,
    onCopy: (text) => copied.push(text),
    ...given,
  })
  watch.start()
  const put = (text: string, types = ['public.utf8-plain-text']) => {
    // Raises the count with each text, so copying the same text again still shows as a change.
    Object.assign(held, { text, types, changeCount: held.changeCount + 1 })
  }
  const copy = async (text: string, types?: string[]) => {
    put(text, types)
    await vi.advanceTimersByTimeAsync(1100)
  }
  return { copied, held, state, readText, put, copy, watch }
}

it('records what the user copies, without concealed texts and what Jarn pastes', async () => {
  const { copied, copy, held, put, readText, state, watch } = watchOf()
  // This first look takes in what was there before the watch began. That text must not be
  // recorded.
  await vi.advanceTimersByTimeAsync(1100)
  await copy('milk')
  await copy('hunter2', ['public.utf8-plain-text', 'example.ConcealedType'])
  // Jarn pastes its own text and puts the password back, now as an ordinary text.
  await withClipboardBorrow(async () => put('pasted by Jarn'))
  // The text was concealed when first copied, so it has to stay out although its formats now look
  // harmless.
  await copy('hunter2')
  // Jarn wants to paste while the clipboard is being looked at.
  state.mockImplementationOnce(async () => {
    // Not awaited, so the borrow overlaps the look that has yet to return its answer.
    void withClipboardBorrow(async () => put('hunter2'))
    return { changeCount: ++held.changeCount, types: ['example.ConcealedType'], field: 'absent' }
  })
  await vi.advanceTimersByTimeAsync(2100)
  // Shows that the watch goes on recording after the clash.
  await copy('eggs')
  expect(copied).toEqual(['milk', 'eggs'])

  // A password is copied between the look at the formats and the read of the text.
  readText.mockImplementationOnce(async () => {
    // By now bread has been replaced, and the formats seen earlier no longer belong to the text
    // that is returned. Neither text may be recorded.
    put('hunter3', ['example.ConcealedType'])
    return 'hunter3'
  })
  await copy('bread')
  await vi.advanceTimersByTimeAsync(2000)
  expect(copied).toEqual(['milk', 'eggs'])
  watch.stop()
  vi.useRealTimers()
})

it('records each different text on Windows, without concealed ones', async () => {
  // Windows gets only these two calls and no change count, so a copy shows only when the text
  // differs. That is why the second milk adds nothing.
  const held = { text: 'from before', isConcealed: false }
  const clipboard = { readText: async () => held.text, isConcealed: async () => held.isConcealed }
  const { copied, watch } = watchOf({ clipboard, bridge: windowsClipboardState(clipboard) })
  for (const [text, isConcealed] of [
    ['from before', false],
    ['milk', false],
    ['milk', false],
    ['hunter2', true],
    ['eggs', false],
  ] as const) {
    Object.assign(held, { text, isConcealed })
    await vi.advanceTimersByTimeAsync(1100)
  }
  expect(copied).toEqual(['milk', 'eggs'])
  watch.stop()
  vi.useRealTimers()
})

it('reads nothing while the user is away or has turned off access to other apps', async () => {
  const { copied, copy, held, state, watch } = watchOf()
  await vi.advanceTimersByTimeAsync(1100)
  // Drops the calls made so far, so that the check below counts only looks made while the user is
  // away or access is off.
  state.mockClear()
  held.idle = 60
  await copy('from a phone')
  held.allowed = false
  held.idle = 0
  await copy('private')
  expect(state).not.toHaveBeenCalled()
  // The last text is still on the clipboard when access returns, yet it stays unrecorded. Only
  // what is copied from then on counts.
  held.allowed = true
  await vi.advanceTimersByTimeAsync(1100)
  expect(copied).toEqual([])
  await copy('milk')
  expect(copied).toEqual(['milk'])
  watch.stop()
  vi.useRealTimers()
})

/*
 * Runs the typing and key-holding commands against fake keyboards that send nothing. One fake
 * collects what is typed, so a test can decide what the field shows of it, and the other counts
 * its calls.
 */
import { expect, test, vi } from 'vitest'
import { VALUE_MAX } from '../../../shared/desktop/helper/value-max.ts'
import type { FoundElement } from '../back.ts'
import { createFieldCommands, createKeyCommands } from './keyboard.ts'

/**
 * Leaves out `editable`, `secure` and `value`, which `typeInto` adds at each look.
 */
const FIELD = { id: '1', role: 'AXTextArea', tag: 'textarea', label: '', pid: 1, enabled: true }

/** Types "milk" into a field that reads as `readBack(typed)`. */
async function typeInto(readBack: (typed: string) => string | undefined): Promise<object> {
  // Shared by both fakes: the keyboard appends to it, and each look at the focus derives the value
  // from it.
  let typed = ''
  const focused = async (): Promise<FoundElement> => {
    const value = readBack(typed)
    return { ...FIELD, editable: true, secure: false, ...(value === undefined ? {} : { value }) }
  }
  const keyboard = {
    press: async () => {},
    hold: async () => {},
    release: async () => {},
    async type(character: string) {
      typed += character
    },
  }
  // Without a pointer the commands include `typefocus` but not `typeat`.
  const commands = createFieldCommands(
    keyboard,
    { focused, around: async () => [], dump: () => Promise.reject() },
    undefined,
  )
  return commands.typefocus!({ args: ['milk'], input: '', signal: new AbortController().signal })
}

test('verifies typed text only where the field can be read back', async () => {
  // The value goes from empty to "milk" while the id stays the same, which is what counts as
  // verified.
  expect(await typeInto((typed) => typed)).toMatchObject({ ok: true, verified: true })
  expect(await typeInto(() => undefined)).not.toHaveProperty('verified')
  // The text arrives behind the part that is read.
  expect(await typeInto(() => 'a'.repeat(VALUE_MAX))).not.toHaveProperty('verified')
})

test('repeats the press of a held key, and releases it once', async () => {
  const keyboard = { press: vi.fn(), hold: vi.fn(), release: vi.fn(), type: vi.fn() }
  const { signal } = new AbortController()
  // Real time passes here. The first repeat comes after 400 ms, which leaves 200 ms for others, so
  // the test asks for more than one hold and not for an exact count.
  await createKeyCommands(keyboard).hold_key!({ args: ['down', '600'], input: '', signal })
  expect(keyboard.hold.mock.calls.length).toBeGreaterThan(1)
  expect(keyboard.release).toHaveBeenCalledTimes(1)
})

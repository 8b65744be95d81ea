/*
 * Loads the COM and text functions of Windows, creates the UI Automation object, and hands it to
 * `createUiAutomation` with the functions that free what COM allocates. The order matters: COM has
 * to be initialized before it can create an object.
 */
import koffi from 'koffi'
import type { ElementSource } from './element.ts'
import { type AutomationSystem, createUiAutomation } from './ui-automation.ts'

const MULTI_THREADED = 0
const IN_PROCESS = 1

const AUTOMATION_CLASS = 'ff48dba4-60ef-4201-aa87-54103eef594e'
const AUTOMATION_INTERFACE = '30cbe57d-d9d0-452a-ab13-7ac5ac4825ee'

/** The first three parts of an id are numbers, whose bytes Windows stores in reverse. */
function idBytes(id: string): Buffer {
  // The part "60ef" becomes the bytes ef 60, while the last two parts keep their order. Together
  // they make the 16 bytes that COM expects.
  const [first = '', second = '', third = '', ...rest] = id.split('-')
  const numbers = [first, second, third].map((part) => Buffer.from(part, 'hex').reverse())
  return Buffer.concat([...numbers, Buffer.from(rest.join(''), 'hex')])
}

/** Opens UI Automation; undefined where the system has none. */
export function openUiAutomation(
  places: Pick<AutomationSystem, 'toPixels' | 'toPoints'>,
): ElementSource | undefined {
  const ole32 = koffi.load('ole32.dll')
  const oleaut32 = koffi.load('oleaut32.dll')
  const initialize = ole32.func('int32_t CoInitializeEx(void *reserved, uint32_t mode)')
  const create = ole32.func(
    'int32_t CoCreateInstance(void *id, void *outer, uint32_t context, void *interface, _Out_ void **object)',
  )
  const clearVariant = oleaut32.func('int32_t VariantClear(void *variant)')
  const newText = oleaut32.func('void *SysAllocStringLen(str16 text, uint32_t length)')
  const freeText = oleaut32.func('void SysFreeString(void *text)')

  initialize(null, MULTI_THREADED)
  const root: [bigint | null] = [null]
  const result = create(idBytes(AUTOMATION_CLASS), null, IN_PROCESS, idBytes(AUTOMATION_INTERFACE), root)
  // A negative result is a COM error.
  if (result < 0 || !root[0]) return undefined
  return createUiAutomation(root[0], {
    ...places,
    clearVariant,
    async withText(content, use) {
      // The length is given in UTF-16 units, which is what `length` counts.
      const text = newText(content, content.length)
      try {
        // The `await` is needed: without it, `finally` would free the text while `use` still works
        // with it.
        return await use(text)
      } finally {
        freeText(text)
      }
    },
  })
}

import koffi from 'koffi'
import type { ComObject } from './com.ts'

const MULTI_THREADED = 0
const IN_PROCESS = 1

/** An id's bytes. Its first three parts are numbers, which Windows stores in reverse. */
export function idBytes(id: string): Buffer {
  const [first = '', second = '', third = '', ...rest] = id.split('-')
  const numbers = [first, second, third].map((part) => Buffer.from(part, 'hex').reverse())
  return Buffer.concat([...numbers, Buffer.from(rest.join(''), 'hex')])
}

export type ComLibrary = ReturnType<typeof openComLibrary>

export function openComLibrary() {
  const ole32 = koffi.load('ole32.dll')
  const oleaut32 = koffi.load('oleaut32.dll')
  const create = ole32.func(
    'int32_t CoCreateInstance(void *id, void *outer, uint32_t context, void *interface, _Out_ void **object)',
  )
  const newText = oleaut32.func('void *SysAllocStringLen(str16 text, uint32_t length)')
  const freeText = oleaut32.func('void SysFreeString(void *text)')
  const clearVariant = oleaut32.func('int32_t VariantClear(void *variant)')
  ole32.func('int32_t CoInitializeEx(void *reserved, uint32_t mode)')(null, MULTI_THREADED)

  return {
    /** Undefined where the system lacks the class. */
    create(classId: string, interfaceId: string): ComObject | undefined {
      const object: [ComObject | null] = [null]
      const result = create(idBytes(classId), null, IN_PROCESS, idBytes(interfaceId), object)
      return (result >= 0 && object[0]) || undefined
    },
    /** Frees what a variant refers to. */
    clearVariant: (variant: Buffer): void => void clearVariant(variant),
    /** Runs the callback with a text in the form that COM methods take. */
    async withText<T>(content: string, use: (text: bigint) => Promise<T>): Promise<T> {
      const text = newText(content, content.length)
      try {
        return await use(text)
      } finally {
        freeText(text)
      }
    },
  }
}

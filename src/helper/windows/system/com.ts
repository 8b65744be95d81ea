import koffi from 'koffi'
import type { ParameterType } from '../../program/foreign-functions.ts'

/** The address of a COM object. */
export type ComObject = bigint

const POINTER_SIZE = 8

class ComError extends Error {
  constructor(code: number) {
    super(`COM error 0x${(code >>> 0).toString(16)}`)
  }
}

function check(code: number): void {
  if (code < 0) throw new ComError(code)
}

const addressOf = (object: ComObject, place: number): bigint =>
  koffi.decode(koffi.decode(object, 'void *'), place * POINTER_SIZE, 'void *')

/** A method by its place in the interface's function table. */
export function comMethod(place: number, ...parameters: ParameterType[]) {
  const type = koffi.proto('int32_t', ['void *', ...parameters])
  return {
    call(object: ComObject, ...args: unknown[]): void {
      check(koffi.call(addressOf(object, place), type, object, ...args) as number)
    },
    /** Runs on another thread: a program that hangs may answer late or never. */
    start(object: ComObject, ...args: unknown[]): Promise<void> {
      const method = koffi.decode(addressOf(object, place), type)
      return new Promise((resolve, reject) => {
        method.async(object, ...args, (error: Error | null, code: number) => {
          if (error) reject(error)
          else if (code < 0) reject(new ComError(code))
          else resolve()
        })
      })
    },
  }
}

const releaseObject = koffi.proto('uint32_t', ['void *'])

export const release = (object: ComObject): void =>
  void koffi.call(addressOf(object, 2), releaseObject, object)

type OpenObject = (open: (object: [ComObject | null]) => void) => ComObject

/** Runs the callback with a function that returns what a method finds, and releases all of that afterwards. */
export function usingObjects<T>(use: (found: OpenObject) => T): T {
  const opened: ComObject[] = []
  try {
    return use((open) => {
      const object: [ComObject | null] = [null]
      open(object)
      opened.push(object[0]!)
      return object[0]!
    })
  } finally {
    for (const object of opened) release(object)
  }
}

const VARIANT_SIZE = 24
const ARRAY = 0x2000

/** A value whose type the caller doesn't know. */
export const newVariant = (): Buffer => Buffer.alloc(VARIANT_SIZE)

/** Reads a variant, which must be freed afterwards. Undefined for types that no caller needs. */
export function variantValue(variant: Buffer): string | number | boolean | number[] | undefined {
  const type = variant.readUInt16LE()
  const pointer = variant.readBigUInt64LE(8)
  switch (type) {
    case 3:
      return variant.readInt32LE(8)
    case 5:
      return variant.readDoubleLE(8)
    case 8:
      return pointer ? koffi.decode.string16(pointer) : ''
    case 11:
      return variant.readInt16LE(8) !== 0
    case ARRAY | 3: {
      // The array's header has the address of its values at 16 and their number at 24.
      const values: bigint = koffi.decode(pointer, 16, 'void *')
      return [...(koffi.decode(values, 'int32_t', koffi.decode(pointer, 24, 'uint32_t')) as Iterable<number>)]
    }
    default:
      return undefined
  }
}

import koffi from 'koffi'

const POINTER_SIZE = 8
const POINTER = 'void *'

/** A method's parameters, and what it does. Pointers arrive as addresses. It fails when it returns a negative code. */
// biome-ignore lint/suspicious/noExplicitAny: the parameters have the types that the strings name.
type Method = [parameters: string[], run: (...args: any[]) => unknown]

/** Builds COM objects from callbacks, and counts the references to them. */
export function createComObjects() {
  const references = new Map<bigint, number>()
  const callbacks: bigint[] = []

  function register(parameters: string[], run: Method[1]): bigint {
    const type = koffi.pointer(koffi.proto('int32_t', [POINTER, ...parameters]))
    const address = koffi.register((_self: bigint, ...args: unknown[]) => {
      const code = run(...args)
      return typeof code === 'number' ? code : 0
    }, type)
    callbacks.push(address)
    return address
  }

  function taken(object: bigint): bigint {
    references.set(object, references.get(object)! + 1)
    return object
  }

  return {
    /** Counts a reference that a caller gets. */
    taken,
    /** The methods by their place in the function table. */
    create(methods: Record<number, Method>): bigint {
      const table = koffi.alloc(POINTER, Math.max(2, ...Object.keys(methods).map(Number)) + 1)
      const object: bigint = koffi.alloc(POINTER, 1)
      koffi.encode(object, POINTER, table)
      references.set(object, 0)
      const release: Method = [[], () => references.set(object, references.get(object)! - 1)]
      for (const [place, [parameters, run]] of Object.entries({ ...methods, 2: release }))
        koffi.encode(table, Number(place) * POINTER_SIZE, POINTER, register(parameters, run))
      return object
    },
    /** Writes an object where a method returns it. The caller gets a reference. */
    give(object: bigint, to: bigint): void {
      koffi.encode(to, POINTER, taken(object))
    },
    /** How many objects a caller has not released, or released too often. */
    unbalanced: () => [...references.values()].filter((count) => count !== 0).length,
    free() {
      for (const address of callbacks) koffi.unregister(address)
    },
  }
}

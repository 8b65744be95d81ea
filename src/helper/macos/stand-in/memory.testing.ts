/*
 * Simulates Core Foundation's memory for tests: objects live in a map under made-up 64-bit
 * references, with counts that `make`, `retain` and `release` keep. The functions that `declare`
 * returns go through real C signatures, so arguments are converted as they are for the system. A
 * call passes from the program into C, back through the shared `present.answer`, and on to the
 * answer of that name, which reads or makes objects. What an answer throws ends up in `faults`, so
 * a test learns of it there and not from the call.
 */
import koffi from 'koffi'
import type { Declaration } from '../../program/foreign-functions.ts'
import {
  type CFRange,
  DECLARATIONS,
  type MacConstant,
  type MacFunctions,
  type MacTable,
  type Ref,
} from '../system/functions.ts'

type Kind = 'text' | 'boolean' | 'number' | 'address' | 'list' | 'dictionary' | 'element' | 'value' | 'other'

const TYPE_IDS: Record<Kind, number> = {
  text: 7,
  boolean: 21,
  number: 22,
  address: 29,
  list: 19,
  dictionary: 18,
  element: 300,
  value: 301,
  other: 1,
}

interface Stored {
  kind: Kind
  /**
   * Depends on the kind: a string for a text, the contents of the keys for a dictionary from
   * `CFDictionaryCreate`, null for a list, whose parts are in `members`.
   */
  content: unknown
  /** What it keeps alive. */
  members: readonly Ref[]
  count: number
}

/** Real references use the highest bits too. */
const FIRST_REF = 0x8000_0000_0000_1000n

type Answer = (...args: never[]) => unknown

/** The declared functions in C. Each calls the answer of the present call: a process may have only 8192 callbacks. */
const inC = new Map<Declaration, (...args: unknown[]) => unknown>()
const present: { answer: Answer } = { answer: () => undefined }

/**
 * Registers a callback and decodes its pointer as a function, so that a call converts its
 * arguments to C and back again. The map is keyed by the declaration array itself: an equal array
 * written elsewhere takes up another callback.
 */
function declareInC(declaration: Declaration) {
  const [result, ...parameters] = declaration
  const type = koffi.proto(result, parameters)
  const callback = koffi.register((...args: never[]) => present.answer(...args), koffi.pointer(type))
  const declared = koffi.decode(callback, type) as (...args: unknown[]) => unknown
  inC.set(declaration, declared)
  return declared
}

/** Sends a call through C, with the declaration that the program uses. */
export function throughC(declaration: Declaration, answer: Answer) {
  const call = inC.get(declaration) ?? declareInC(declaration)
  return (...args: unknown[]): unknown => {
    // An answer may itself call a function through C. Putting the outer answer back, even after an
    // error, keeps the rest of the outer call from reaching the wrong one.
    const outer = present.answer
    present.answer = answer
    try {
      return call(...args)
    } finally {
      present.answer = outer
    }
  }
}

export type Memory = ReturnType<typeof createMemory>

/** Core Foundation's objects, with their reference counts. */
export function createMemory() {
  const objects = new Map<Ref, Stored>()
  const constants = new Map<string, Ref>()
  /** Faults of the program, which C can't report. */
  const faults: string[] = []
  let last = FIRST_REF

  function make(kind: Kind, content: unknown, members: readonly Ref[] = []): Ref {
    last += 16n
    objects.set(last, { kind, content, members, count: 1 })
    for (const member of members) retain(member)
    return last
  }

  // Null becomes 0n, which is no key here, so it fails just as a released reference does.
  function find(ref: Ref | null, kind?: Kind): Stored {
    const object = objects.get(ref ?? 0n)
    if (!object) throw new Error(`an object was used after its release`)
    if (kind && object.kind !== kind) throw new Error(`a ${object.kind} was used as a ${kind}`)
    return object
  }

  function retain(ref: Ref): Ref {
    find(ref).count++
    return ref
  }

  // At zero the object goes first and then gives up its members. A text in a list has a count of
  // 2; releasing the text leaves 1, and releasing the list then removes both.
  function release(ref: Ref): void {
    const object = find(ref)
    if (--object.count > 0) return
    objects.delete(ref)
    for (const member of object.members) release(member)
  }

  const text = (content: string) => make('text', content)

  // Made once for each name, and its first reference stays with this memory, so `count` includes
  // it from then on. Other than the booleans, a constant is a text with its own name as content.
  function constant(name: MacConstant | MacTable): Ref {
    const known = constants.get(name)
    if (known) return known
    const isBoolean = name.startsWith('kCFBoolean')
    const made = isBoolean ? make('boolean', name === 'kCFBooleanTrue') : text(name)
    constants.set(name, made)
    return made
  }

  // Koffi may decode a small value as a number. The map's keys are bigints, and 5 and 5n would be
  // different keys. With a count of 0 the address isn't read.
  const refsAt = (address: bigint, count: number): Ref[] =>
    count === 0
      ? []
      : Array.from(
          koffi.decode(address, koffi.array('uint64_t', count)) as ArrayLike<number | bigint>,
          BigInt,
        )

  const functions = {
    CFRetain: retain,
    CFRelease: release,
    CFGetTypeID: (ref: Ref) => TYPE_IDS[find(ref).kind],
    // References are 16 apart, so two objects share a hash when they were made 62,500 objects
    // apart, or a multiple of it: equal hashes don't prove the same object.
    CFHash: (ref: Ref) => ref % 1_000_000n,
    CFStringGetTypeID: () => TYPE_IDS.text,
    CFStringCreateWithCharacters: (_: null, characters: bigint, length: number) =>
      text(length === 0 ? '' : koffi.decode(characters, 'char16_t', length)),
    CFStringGetLength: (ref: Ref) => (find(ref, 'text').content as string).length,
    CFStringGetCharacters(ref: Ref, { location, length }: CFRange, characters: bigint) {
      const units = Array.from({ length }, (_, at) =>
        (find(ref, 'text').content as string).charCodeAt(location + at),
      )
      koffi.encode(characters, 'uint16_t', units, length)
    },
    CFBooleanGetTypeID: () => TYPE_IDS.boolean,
    CFBooleanGetValue: (ref: Ref) => find(ref, 'boolean').content,
    CFNumberGetTypeID: () => TYPE_IDS.number,
    CFNumberCreate: (_: null, _type: number, value: bigint) => make('number', koffi.decode(value, 'double')),
    CFNumberGetValue(ref: Ref, _type: number, result: bigint) {
      koffi.encode(result, 'double', find(ref, 'number').content)
      return true
    },
    CFURLGetTypeID: () => TYPE_IDS.address,
    CFURLGetString: (ref: Ref) => find(ref, 'address').members[0],
    CFArrayGetTypeID: () => TYPE_IDS.list,
    CFArrayCreate: (_: null, values: bigint, count: number) => make('list', null, refsAt(values, count)),
    CFArrayGetCount: (ref: Ref) => find(ref, 'list').members.length,
    CFArrayGetValueAtIndex: (ref: Ref, at: number) => find(ref, 'list').members[at],
    CFDictionaryGetTypeID: () => TYPE_IDS.dictionary,
    CFDictionaryCreate(_: null, keys: bigint, values: bigint, count: number) {
      const [names, members] = [refsAt(keys, count), refsAt(values, count)]
      return make(
        'dictionary',
        names.map((key) => find(key).content),
        members,
      )
    },
    // Keys are compared by content, so another text with the same characters finds the value. A
    // missing key gives the index -1, which has no member and becomes null. The value isn't
    // retained for the caller.
    CFDictionaryGetValue(ref: Ref, key: Ref) {
      const { content, members } = find(ref, 'dictionary')
      return members[(content as unknown[]).indexOf(find(key).content)] ?? null
    },
    AXUIElementGetTypeID: () => TYPE_IDS.element,
    AXValueGetTypeID: () => TYPE_IDS.value,
  }

  return {
    functions,
    faults,
    constant,
    make,
    text,
    find,
    retain,
    release,
    number: (content: number) => make('number', content),
    // Retained, so that a caller can release it like a new object without removing the shared
    // constant.
    boolean: (content: boolean) => retain(constant(content ? 'kCFBooleanTrue' : 'kCFBooleanFalse')),
    /** Makes an object of parts that nothing else keeps. */
    holding(kind: Kind, content: unknown, parts: readonly Ref[]): Ref {
      // `make` has to come first: the count of a new part goes from 1 to 2 and back to 1. Released
      // before that, the part would be gone.
      const made = make(kind, content, parts)
      for (const part of parts) release(part)
      return made
    },
    /** Writes a reference that a function returns through a parameter. */
    writeRef: (address: bigint, ref: Ref) => koffi.encode(address, 'uint64_t', ref),

    /** How many references there are, in all. */
    count: () => [...objects.values()].reduce((sum, { count }) => sum + count, 0),

    /** Declares the functions as the program does. Each error in them is recorded as a fault. */
    declare(answers: Record<string, Answer>): MacFunctions {
      const declared = Object.assign({}, ...Object.values(DECLARATIONS)) as Record<string, Declaration>
      const guarded = (name: string) =>
        function answer(...args: never[]) {
          try {
            const found = answers[name]
            if (!found) throw new Error('it has no stand-in')
            return found(...args)
          } catch (error) {
            faults.push(`${name}: ${(error as Error).message}`)
            // An error can't pass through C, so the program gets null for a pointer and 0 for
            // other results. It may take that 0 for a success; the entry in `faults` tells the
            // difference.
            return declared[name]![0] === 'void *' ? null : 0
          }
        }
      return Object.fromEntries(
        Object.entries(declared).map(([name, declaration]) => [name, throughC(declaration, guarded(name))]),
      ) as unknown as MacFunctions
    },
  }
}

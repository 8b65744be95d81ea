/*
 * Keeps the list of action classes that may run without asking, in memory and, given a path, in a
 * JSON file. Loading keeps only entries that fit the schema, pass the safety floor and were not
 * revoked. A new proposal is checked and cleaned, then either updates the grant of the same class
 * or is added. Each change to the list is saved before the method returns its result, and callers
 * receive copies, so the private list changes only through the store's methods.
 */
import { randomUUID } from 'node:crypto'
import { z } from 'zod'
import { CHANNELS, isOneOf } from '../../../../shared/loop/plan/vocabulary.ts'
import { isStandingGrantAllowed, type StandingGrant } from '../../../../shared/loop/standing-grant.ts'
import { asObject } from '../../../../shared/util/json.ts'
import { oneLine } from '../../../../shared/util/one-line.ts'
import { presentFields } from '../../../../shared/util/present.ts'
import { DurableFile } from '../../../storage/durable-file.ts'

/**
 * When a new grant goes over this number, the oldest in the list is dropped.
 */
export const MAX_GRANTS = 200
const STORAGE_VERSION = 1
const MAX_ID_LEN = 120
const MAX_DEST_LEN = 200

const idSchema = z.string().min(1).max(MAX_ID_LEN)
/**
 * The floor is tested again on load, so a grant written into the file by hand, or one that the
 * rules no longer allow, is left out.
 */
const storedGrantSchema = z
  .object({
    id: idSchema,
    classId: idSchema,
    effect: z.string(),
    destination: z.string().optional(),
    app: z.string().optional(),
    channel: z.enum(CHANNELS).optional(),
    maxRung: z.number(),
    grantedAt: z.string().min(1),
    revokedAt: z.string().optional(),
  })
  .refine(isStandingGrantAllowed)

/**
 * Only tests the entry. The store keeps the object that was read, not the copy zod builds.
 */
const isValidStoredGrant = (entry: unknown): entry is StandingGrant =>
  storedGrantSchema.safeParse(entry).success

/** A destination that is not a string must not read as absent, which would mean any destination. */
const cleanText = (value: unknown, max: number): string => oneLine(String(value ?? ''), max)

const isActive = (grant: StandingGrant): boolean => grant.revokedAt === undefined

type GrantClass = Pick<StandingGrant, 'classId' | 'effect' | 'destination' | 'app' | 'channel'>

/**
 * An absent field and an empty one give the same key, and encoding as JSON keeps the borders
 * between fields clear. `maxRung` is left out on purpose: a different rung changes the existing
 * grant and does not create a second one.
 */
const classKey = ({ classId, effect, destination = '', app = '', channel }: GrantClass): string =>
  JSON.stringify([classId, effect, destination, app, channel ?? ''])

function checkedProposal(proposal: unknown): GrantClass & Pick<StandingGrant, 'maxRung'> {
  const given = asObject(proposal) ?? {}
  const { effect, maxRung, channel } = given
  const classId = typeof given.classId === 'string' ? oneLine(given.classId, MAX_ID_LEN) : ''
  if (!classId) throw new Error('A standing approval requires a class id.')
  // The floor is judged on the raw proposal, because it also depends on fields that are not copied
  // into the grant, such as `destinationFrom`.
  if (typeof effect !== 'string' || typeof maxRung !== 'number' || !isStandingGrantAllowed(given))
    throw new Error('This action cannot receive a standing approval because it crosses the safety floor.')
  if (channel !== undefined && !isOneOf(CHANNELS, channel))
    throw new Error('Choose a valid channel for this standing approval.')
  // A missing destination becomes an empty string, while a number such as 5 becomes `'5'` and
  // still limits the grant.
  const destination = cleanText(given.destination, MAX_DEST_LEN)
  const app = cleanText(given.app, MAX_DEST_LEN)
  return { classId, effect, ...presentFields({ destination, app, channel }), maxRung }
}

interface StandingApprovalsDeps {
  /** Without a path the store lives in memory only. */
  storagePath?: string
  now?(): number
  log?(line: string): void
}

/** The classes of steps that the user allowed to run without a confirm card. Returns copies only. */
export class StandingApprovalsStore {
  readonly #file: DurableFile | undefined
  readonly #now: () => number
  #grants: StandingGrant[] = []
  /** The file exists but could not be read, so it must be moved aside before the next write. */

  constructor({
    storagePath,
    now = Date.now,
    log = (line) => console.warn(line),
  }: StandingApprovalsDeps = {}) {
    this.#file = storagePath
      ? new DurableFile(storagePath, { store: 'standing-approvals', warn: log })
      : undefined
    this.#now = now
    // Earlier versions kept the revoked ones, with whom they named.
    this.#grants = this.#readEntries().filter(isValidStoredGrant).filter(isActive).slice(-MAX_GRANTS)
  }

  listActive(): StandingGrant[] {
    // A deep copy, so that a caller who edits a grant cannot widen what is stored.
    return structuredClone(this.#grants)
  }

  /** Throws, with a message for the user, when the proposal is refused. */
  grant(proposal: unknown): StandingGrant {
    const proposed = checkedProposal(proposal)
    const existing = this.#grants.find((grant) => classKey(grant) === classKey(proposed))
    // The same class with the same rung changes nothing, so the file is not written.
    if (existing?.maxRung === proposed.maxRung) return structuredClone(existing)
    // For a known class this is the stored object itself, so the new rung set below also shows in
    // the returned copy. Its id, grant time and place in the list stay the same.
    const grant = existing ?? {
      id: randomUUID(),
      ...proposed,
      grantedAt: new Date(this.#now()).toISOString(),
    }
    if (existing) existing.maxRung = proposed.maxRung
    else this.#grants = [...this.#grants, grant].slice(-MAX_GRANTS)
    this.#save()
    return structuredClone(grant)
  }

  revoke(id: unknown): boolean {
    // The id arrives unchecked and is cleaned to a string first. An unknown id leaves the length
    // equal, which returns false without a write.
    const kept = this.#grants.filter((each) => each.id !== cleanText(id, MAX_ID_LEN))
    if (kept.length === this.#grants.length) return false
    this.#grants = kept
    this.#save()
    return true
  }

  eraseAll(): void {
    // Saves an empty list over the old one, so the erased grants do not come back on the next
    // load.
    this.#grants = []
    this.#save()
  }

  dispose(): void {
    // Flushed before it is disposed of. A store without a path has no file, and both calls do
    // nothing.
    this.#file?.flush()
    this.#file?.dispose()
  }

  #readEntries(): unknown[] {
    const parse = (text: string) => {
      const stored: unknown = JSON.parse(text)
      // Accepts an object with a `grants` list as well as a bare list. Any other shape throws, so
      // it is treated like text that is not JSON.
      const entries = asObject(stored)?.grants ?? stored
      if (!Array.isArray(entries)) throw new Error('it holds no list')
      return entries
    }
    return this.#file?.readIfPossible(parse) ?? []
  }

  #save(): void {
    // Writes the whole list each time, so a revoked grant disappears from the file's content
    // instead of being marked.
    this.#file?.write(JSON.stringify({ version: STORAGE_VERSION, grants: this.#grants }, null, 1))
  }
}

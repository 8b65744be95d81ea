import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, readdirSync, renameSync, rmSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'
import { type Deletion, KEPT_FILES, type KeptName, type KeptRow } from '../../shared/kept/files.ts'
import { attempt } from '../../shared/util/attempt.ts'

interface DeletionSteps {
  /** The user had these facts forgotten. */
  facts(facts: readonly string[]): unknown
  /** The user had these asks deleted, or the whole history when there are none. */
  asks(askIds?: readonly string[]): unknown
  /** The user had everything erased that Jarn remembers. */
  memory(): unknown
}

/** The stores that keep accounts apart in one of these ways. */
type NameOf<Way extends KeptRow['of']> = {
  [Name in KeptName]: (typeof KEPT_FILES)[Name]['of'] extends Way ? Name : never
}[KeptName]

type StepsOf<Name extends KeptName> = Pick<DeletionSteps, (typeof KEPT_FILES)[Name]['deletes'][number]>
/** A row without deletions takes no steps; every other one needs all of its own. */
type GivenSteps<Name extends KeptName> = (typeof KEPT_FILES)[Name]['deletes'] extends readonly []
  ? []
  : [steps: StepsOf<Name>]

export interface Keeper {
  /** For rules about paths. A store asks for its own place. */
  readonly dataFolder: string
  /** The account that is signed in now. */
  accountId(): string | undefined
  /** Returns the path of a store that another area keeps, for the account that is signed in now. */
  placeOf(name: KeptName): string
  /** Returns the path of a store in the data folder, and registers how the user's deletions reach it. */
  keep<Name extends NameOf<'record' | 'computer'>>(name: Name, ...steps: GivenSteps<Name>): string
  /** The same for a store that knows nothing of accounts: its path for the account that is signed in now. */
  keepApart<Name extends NameOf<'folder'>>(name: Name, ...steps: GivenSteps<Name>): () => string
}

/** macOS's build tools fail below a path with a space, such as "Application Support". */
const workFolderOf = (dataFolder: string) => dataFolder.replace('/Library/Application Support/', '/Library/')

const accountFolder = (id: string) => `u-${createHash('sha256').update(id).digest('hex').slice(0, 24)}`

/** A damaged file that was kept aside, or a write that was cut off, may hold what is deleted now. */
function removeLeftovers(path: string): void {
  for (const name of attempt(() => readdirSync(dirname(path))) ?? [])
    if (name.startsWith(`${basename(path)}.`) && /\.(?:invalid|tmp)-[\da-f]+$/.test(name))
      attempt(() => rmSync(join(dirname(path), name), { force: true }))
}

/** Hands out the places of the data folder by the table of what Jarn keeps, and runs the user's deletions. */
export function createKeeper(dataFolder: string) {
  const steps = new Map<KeptName, Partial<DeletionSteps>[]>()
  let accountId: () => string | undefined = () => undefined

  function sharedPlaceOf(name: KeptName): string {
    const row: KeptRow = KEPT_FILES[name]
    return join(row.builds ? workFolderOf(dataFolder) : dataFolder, row.at)
  }
  function ownPlaceOf(name: KeptName): string {
    const id = accountId()
    return join(dataFolder, 'accounts', id ? accountFolder(id) : 'signed-out', KEPT_FILES[name].at)
  }
  function keep(name: KeptName, given?: Partial<DeletionSteps>): string {
    if (given) steps.set(name, [...(steps.get(name) ?? []), given])
    return sharedPlaceOf(name)
  }

  function placesOf(name: KeptName): string[] {
    const accounts = attempt(() => readdirSync(join(dataFolder, 'accounts'))) ?? []
    return [
      sharedPlaceOf(name),
      ...accounts.map((id) => join(dataFolder, 'accounts', id, KEPT_FILES[name].at)),
    ]
  }

  return {
    dataFolder,
    accountId: () => accountId(),
    placeOf: (name: KeptName) => (KEPT_FILES[name].of === 'folder' ? ownPlaceOf(name) : sharedPlaceOf(name)),
    keep,

    keepApart(name: KeptName, given?: Partial<DeletionSteps>): () => string {
      const shared = keep(name, given)
      let known: { id: string | undefined; path: string } | undefined
      return () => {
        const id = accountId()
        if (known && id === known.id) return known.path
        const path = ownPlaceOf(name)
        // Earlier versions kept one for all accounts. It belongs to the one that is signed in at the update.
        if (id && existsSync(shared) && !existsSync(path)) {
          mkdirSync(dirname(path), { recursive: true, mode: 0o700 })
          renameSync(shared, path)
          rmSync(`${shared}.copy`, { force: true })
        }
        known = { id, path }
        return path
      }
    },

    /** Called once at start-up. The id is undefined while nobody is signed in. */
    followAccount(currentId: () => string | undefined): void {
      accountId = currentId
    },

    /** Resolves to the stores that could not delete theirs, in the user's words. The others have. */
    async deleteKept<Kind extends Deletion>(
      kind: Kind,
      ...what: Parameters<DeletionSteps[Kind]>
    ): Promise<string[]> {
      const failed: string[] = []
      for (const [name, { holds }] of Object.entries<KeptRow>(KEPT_FILES)) {
        const given = steps.get(name as KeptName) ?? []
        if (given.some((step) => step[kind]))
          for (const path of placesOf(name as KeptName)) removeLeftovers(path)
        for (const step of given) {
          try {
            await (step[kind] as ((...what: unknown[]) => unknown) | undefined)?.(...what)
          } catch (error) {
            console.warn(`[jarn-desktop] ${holds} could not be deleted:`, error)
            failed.push(holds)
          }
        }
      }
      return failed
    },
  }
}

type Methods<Store> = { [Name in keyof Store]: (...args: never[]) => unknown }

/**
 * Returns a store that is always the one of the account that is signed in. The place comes from `keepApart`. Each call
 * goes to the store that is open by then, so its methods can be handed on. Nothing is opened before the first call.
 */
export function perAccount<Store extends Methods<Store>>(
  place: () => string,
  open: (path: string) => Store,
  close?: (store: Store) => void,
): Store {
  let current: { path: string; store: Store } | undefined

  function storeNow(): Store {
    const path = place()
    if (current?.path === path) return current.store
    if (current) close?.(current.store)
    current = { path, store: open(path) }
    return current.store
  }
  return new Proxy({} as Store, {
    get:
      (_target, name) =>
      (...args: never[]) =>
        storeNow()[name as keyof Store](...args),
  })
}

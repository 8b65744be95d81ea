import { readdir, readFile, rm } from 'node:fs/promises'
import { join } from 'node:path'
import type { AtlasKnowledgePack } from '../../../../shared/atlas/document.ts'
import { parseAtlasKnowledgePack } from '../../../../shared/atlas/validate/knowledge-pack.ts'
import { attempt } from '../../../../shared/util/attempt.ts'
import { cutCharsSafe } from '../../../../shared/util/cut-text.ts'
import { fnv1a } from '../../../../shared/util/fnv1a.ts'
import { asObject, parseJson, textOr } from '../../../../shared/util/json.ts'
import { definedFields, listOf } from '../../../../shared/util/present.ts'
import { moveAside, writeFileAtomic } from '../../../storage/atomic-files.ts'
import { FLY_EMPTY_TTL_MS, FLY_MAX_RECORDS, FLY_PACK_TTL_MS } from './limits.ts'

const LEDGER = 'ledger.json'

/** What a job found out about one tool. */
interface DocsFlyRecord {
  /** The bundle id, "tool:" with the id of a tool that shares its origin, the origin, or "name:" with the name. */
  key: string
  name: string
  fetchedAt: number
  pack?: AtlasKnowledgePack
  /** Why there is no pack. */
  empty?: string
  docsHosts: string[]
  candidateCount: number
}

/** When the last job of a tool began, and when its documentation was last searched for. */
interface DocsFlyLedger {
  triggers: Record<string, number>
  searches: Record<string, number>
}

/** A key may hold characters that a file name can't, or differ from another one only in its case. */
const sanitizeKey = (key: string) =>
  `${cutCharsSafe(key.toLowerCase().replace(/[^a-z\d]+/g, '-'), 80)}-${fnv1a(key).toString(16)}`

const numbersOf = (value: unknown): Record<string, number> =>
  Object.fromEntries(
    Object.entries(asObject(value) ?? {}).filter((pair): pair is [string, number] =>
      Number.isFinite(pair[1]),
    ),
  )

function parseRecord(text: string): DocsFlyRecord | undefined {
  const { key, name, fetchedAt, pack, empty, docsHosts, candidateCount } = asObject(parseJson(text)) ?? {}
  if (typeof key !== 'string' || typeof fetchedAt !== 'number') return undefined
  const parsed = pack === undefined ? undefined : parseAtlasKnowledgePack(pack)
  return definedFields<DocsFlyRecord>({
    key,
    fetchedAt,
    name: textOr(name, key),
    pack: parsed?.ok ? parsed.value : undefined,
    empty: parsed?.ok ? undefined : textOr(empty, 'unreadable'),
    docsHosts: listOf(docsHosts).filter((host) => typeof host === 'string'),
    candidateCount: Number.isInteger(candidateCount) ? Number(candidateCount) : 0,
  })
}

interface DocsRecordsDeps {
  folder: string
  /** Called with the fresh packs whenever they may have changed. */
  onPacks(packs: readonly AtlasKnowledgePack[]): void
  now(): number
}

/** Keeps what was read about each tool, in a file for each. Files that can't be written are only held in memory. */
export function createDocsRecords({ folder, onPacks, now }: DocsRecordsDeps) {
  const records = new Map<string, DocsFlyRecord>()
  let ledger: DocsFlyLedger = { triggers: {}, searches: {} }

  const write = (file: string, value: object) =>
    writeFileAtomic(join(folder, file), JSON.stringify(value), { flush: false }).catch(() => {})
  const read = (file: string) => readFile(join(folder, file), 'utf8').catch(() => '')

  async function loadLedger(): Promise<void> {
    const text = await read(LEDGER)
    if (!text) return
    const stored = asObject(parseJson(text))
    if (stored) ledger = { triggers: numbersOf(stored.triggers), searches: numbersOf(stored.searches) }
    else attempt(() => moveAside(join(folder, LEDGER)))
  }

  const isFresh = ({ pack, fetchedAt }: DocsFlyRecord) =>
    now() - fetchedAt < (pack ? FLY_PACK_TTL_MS : FLY_EMPTY_TTL_MS)

  const packs = (): AtlasKnowledgePack[] =>
    [...records.values()].filter(isFresh).flatMap(({ pack }) => pack ?? [])

  function hold(record: DocsFlyRecord): void {
    records.set(record.key, record)
    if (records.size <= FLY_MAX_RECORDS) return
    const [oldest] = [...records.values()].sort((one, other) => one.fetchedAt - other.fetchedAt)
    records.delete(oldest!.key)
  }

  /** A job that was cut off, as by quitting, has left no record. It may begin again at once. */
  function forgetUnfinished(): void {
    const finished = Object.entries(ledger.triggers).filter(
      ([key, began]) => (records.get(key)?.fetchedAt ?? 0) >= began,
    )
    ledger = { ...ledger, triggers: Object.fromEntries(finished) }
  }

  function note(list: keyof DocsFlyLedger, key: string): Promise<void> {
    ledger = { ...ledger, [list]: { ...ledger[list], [key]: now() } }
    return write(LEDGER, ledger)
  }

  return {
    async load(): Promise<void> {
      await loadLedger()
      const files = await readdir(folder).catch(() => [])
      for (const file of files.filter((name) => name.endsWith('.json') && name !== LEDGER)) {
        const record = parseRecord(await read(file))
        // A job may have finished meanwhile.
        if (record && !records.has(record.key)) hold(record)
      }
      forgetUnfinished()
      onPacks(packs())
    },
    hasFresh(key: string): boolean {
      const record = records.get(key)
      return record !== undefined && isFresh(record)
    },
    /** Milliseconds since the event; infinite when there was none. */
    since: (list: keyof DocsFlyLedger, key: string): number => {
      const at = ledger[list][key]
      return at === undefined ? Number.POSITIVE_INFINITY : now() - at
    },
    note,
    /** Forgets which tools were asked about. What was read of their documentation stays. */
    async forgetAsked(): Promise<void> {
      ledger = { triggers: {}, searches: {} }
      for (const [key, { pack }] of records) if (!pack) records.delete(key)
      for (const file of await readdir(folder).catch(() => []))
        if (!parseRecord(await read(file))?.pack)
          await rm(join(folder, file), { force: true }).catch(() => {})
    },
    async remember(record: DocsFlyRecord): Promise<void> {
      hold(record)
      await write(`${sanitizeKey(record.key)}.json`, record)
      onPacks(packs())
    },
  }
}

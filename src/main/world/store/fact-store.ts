import { wordsOf } from '../../../shared/ranking/words.ts'
import { asObject, parseJson } from '../../../shared/util/json.ts'
import { LEARNED_SOURCE } from '../facts/aliases.ts'
import { classifyTruthTier, isEphemeralSource, searchableText, type WorldFact } from '../facts/fact.ts'
import { type SoundIndex, soundIndexOf } from '../facts/sound-index.ts'
import { databasePath, inTransaction, openDatabase, removeDamagedCopies } from './database.ts'
import { createFactIndexSearch, ftsQuery } from './full-text.ts'
import { createTrajectories, type DeletedPaths } from './trajectories.ts'

/** These would be out of date by the time that anyone read them. */
const PASSING_ATTRS = ['dirty', 'ahead', 'behind', 'open_prs', 'pid', 'window']

type Row = Omit<WorldFact, 'attrs' | 'tier'> & { row: number; attrs: string }

function factOf({ id, kind, attrs, source, observed_at, valid_until, confidence }: Row): WorldFact {
  const parsed = (asObject(parseJson(attrs)) ?? {}) as WorldFact['attrs']
  return { id, kind, attrs: parsed, source, observed_at, valid_until, confidence }
}

export type FactStore = ReturnType<typeof openFactStore>

/** One account's facts, with their retired versions, and its trajectories. Every method throws on a database error. */
export function openFactStore(dir: string, account: string) {
  const path = databasePath(dir, account)
  const db = openDatabase(path)
  const unretired = 'SELECT * FROM facts WHERE retired_at IS NULL'
  const selectAll = db.prepare(`${unretired} ORDER BY row`)
  const selectSource = db.prepare(`${unretired} AND source = ?`)
  const selectId = db.prepare(`${unretired} AND id = ? AND valid_until >= ?`)
  const selectRow = db.prepare(`${unretired} AND row = ? AND valid_until >= ?`)
  const insert = db.prepare('INSERT INTO facts VALUES (NULL, ?, ?, ?, ?, ?, ?, ?, ?, NULL, NULL)')
  const refresh = db.prepare('UPDATE facts SET observed_at = ?, valid_until = ? WHERE row = ?')
  const markRetired = db.prepare('UPDATE facts SET retired_reason = ?, retired_at = ? WHERE row = ?')
  const index = db.prepare('INSERT INTO facts_fts (rowid, id, kind, text) VALUES (?, ?, ?, ?)')
  const unindex = db.prepare('DELETE FROM facts_fts WHERE rowid = CAST(? AS INTEGER)')
  const selectMatch = db.prepare('SELECT 1 FROM facts_fts WHERE facts_fts MATCH ? LIMIT 1')
  const searchIndex = createFactIndexSearch(db)
  const trajectories = createTrajectories(db)
  /** Every ask reads all facts several times. */
  let cached: WorldFact[] | undefined
  /** By source, so that a reader's write indexes only its own facts again. Built by the first search by sound. */
  let sounds: Map<string, SoundIndex> | undefined

  function unretiredFacts(): WorldFact[] {
    cached ??= (selectAll.all() as Row[]).map(factOf)
    return cached
  }

  function write(work: () => void): void {
    cached = undefined
    inTransaction(db, work)
  }

  function retire({ row }: Row, reason: 'changed' | 'gone', at: number): void {
    markRetired.run(reason, at, row)
    unindex.run(row)
  }

  function put(source: string, fact: WorldFact, old: Row | undefined, at: number): void {
    const { id, kind, observed_at, valid_until, confidence } = fact
    const attrs = Object.fromEntries(
      Object.entries(fact.attrs).filter(([key]) => !PASSING_ATTRS.includes(key)),
    )
    const json = JSON.stringify(attrs)
    if (old?.attrs === json) return void refresh.run(observed_at, valid_until, old.row)
    if (old) retire(old, 'changed', at)
    const tier = classifyTruthTier(source, fact)
    const added = insert.run(id, kind, json, source, observed_at, valid_until, confidence, tier)
    index.run(BigInt(added.lastInsertRowid), id, kind, searchableText({ ...fact, attrs }))
  }

  /** Deletes what was learned, and its traces in the files. `work` returns whether there was anything. */
  function erase(work: () => boolean): void {
    let hasErased = false
    write(() => {
      hasErased = work()
      if (hasErased)
        db.exec(`
          INSERT INTO trajectories_fts (trajectories_fts) VALUES ('rebuild');
          INSERT INTO facts_fts (facts_fts) VALUES ('rebuild');`)
    })
    if (hasErased) db.exec('PRAGMA wal_checkpoint(TRUNCATE)')
  }

  function deleteFacts(condition: string, ...values: (string | number)[]): void {
    sounds = undefined
    db.prepare(`DELETE FROM facts_fts WHERE rowid IN (SELECT row FROM facts WHERE ${condition})`).run(
      ...values,
    )
    db.prepare(`DELETE FROM facts WHERE ${condition}`).run(...values)
  }

  return {
    recordTrajectory: trajectories.recordTrajectory,
    recallTrajectories: trajectories.recallTrajectories,
    close: () => db.close(),

    /** The facts in force, one for each source and id. */
    current: (now: number): WorldFact[] => unretiredFacts().filter(({ valid_until }) => valid_until >= now),

    withId: (id: string, now: number): WorldFact[] => (selectId.all(id, now) as Row[]).map(factOf),

    searchFts: (query: string, now: number, limit: number): WorldFact[] =>
      searchIndex(query, limit).flatMap((row) => (selectRow.all(row, now) as Row[]).map(factOf)),

    /** Whether the query has words and no fact has any of them. */
    lacksAllWords(query: string): boolean {
      const words = wordsOf(query)
      return words.length > 0 && !words.some((word) => selectMatch.get(ftsQuery(word)))
    },

    soundIndexes(): SoundIndex[] {
      sounds ??= new Map(
        [...Map.groupBy(unretiredFacts(), ({ source }) => source)].map(([source, facts]) => [
          source,
          soundIndexOf(facts),
        ]),
      )
      return [...sounds.values()]
    },

    /** Makes these the source's only facts, in one transaction. */
    replaceSource(source: string, facts: readonly WorldFact[], at: number): void {
      if (
        isEphemeralSource(source) ||
        facts.some((fact) => classifyTruthTier(source, fact) === 'ephemeral_live')
      )
        throw new Error('ephemeral_live facts cannot be persisted in SQLite')
      write(() => {
        const before = new Map((selectSource.all(source) as Row[]).map((row) => [row.id, row]))
        for (const fact of facts) {
          put(source, fact, before.get(fact.id), at)
          before.delete(fact.id)
        }
        for (const row of before.values()) retire(row, 'gone', at)
      })
      sounds?.set(source, soundIndexOf(facts))
    },

    /** Deletes the facts that were retired or expired before this time. */
    prune: (before: number): void =>
      write(() => deleteFacts('coalesce(retired_at, valid_until) < ?', before)),

    /** Deletes the aliases and trajectories that were learned up to this time, and their traces in the files. */
    forgetLearned(until: number): void {
      erase(() => {
        deleteFacts('source = ? AND observed_at <= ?', LEARNED_SOURCE, until)
        db.prepare('DELETE FROM trajectories WHERE created_at <= ?').run(until)
        db.exec('DELETE FROM trajectories_fts WHERE id NOT IN (SELECT id FROM trajectories)')
        return true
      })
      removeDamagedCopies(path)
    },

    forgetPaths: (deleted?: DeletedPaths): void => erase(() => trajectories.forgetPaths(deleted)),

    /** Deletes the trajectories whose text passes the test. */
    forgetTrajectories: (isForgotten: (text: string) => boolean): void =>
      erase(() => trajectories.forget(isForgotten)),
  }
}

// The names of a scope's files, relative to its folder. The bucket uses the same names.

export const ITEMS_SHARD = 'items.json'
export const META_FILE = 'meta.json'
export const VOCAB_SHARD = 'vocab.json'
export const USER_MODEL_SHARD = 'user-model.json'
export const RESULT_CHECKS_SHARD = 'result-checks.json'

/** The second copy of a file. */
export const copyOf = (name: string): string => `${name}.copy`

/** Whether the id can be part of a file name and of a bucket path on every system. */
export const isSafeId = (id: unknown): id is string =>
  typeof id === 'string' && /^[a-z\d][\w.-]{0,119}$/i.test(id) && !id.includes('..')

/** The shard of the month, in UTC so that all machines agree. */
export const episodeShard = (time: number): string =>
  `episodes/${new Date(time).toISOString().slice(0, 7)}.json`

export const isEpisodeShard = (name: string): boolean => /^episodes\/\d{4}-\d{2}\.json$/.test(name)

export const isBlobShard = (name: string): boolean =>
  [VOCAB_SHARD, USER_MODEL_SHARD, RESULT_CHECKS_SHARD].includes(name) || isEpisodeShard(name)

export const scriptShard = (id: string): string => `scripts/${id}.applescript`

/** Null for a name that is not a script's. */
export function scriptIdOf(name: string): string | null {
  const id = /^scripts\/(.+)\.applescript$/.exec(name)?.[1]
  return isSafeId(id) ? id : null
}

export const isShard = (name: string): boolean =>
  name === ITEMS_SHARD || isBlobShard(name) || scriptIdOf(name) !== null

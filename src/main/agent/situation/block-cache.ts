interface BlockCacheDeps {
  ttlMs: number
  /** Whether the block's sources may be read now. */
  on(): boolean
  /** Resolves to null to keep the old block. It should stop reading once `isWanted` returns false. */
  build(isWanted: () => boolean): Promise<string | null>
  now?(): number
}

/** A text block of the Situation that is slow to build, so that it is rebuilt in the background. */
export function createBlockCache({ ttlMs, on, build, now = Date.now }: BlockCacheDeps) {
  let block: { text: string; at: number } | undefined
  let generation = 0
  let rebuilding: Promise<void> | undefined

  async function rebuild(): Promise<void> {
    const own = generation
    const isWanted = () => own === generation && on()
    const text = await (isWanted() ? build(isWanted).catch(() => null) : null)
    if (text !== null && isWanted()) block = { text, at: now() }
    if (own === generation) rebuilding = undefined
  }

  function refresh(): Promise<void> {
    rebuilding ??= rebuild()
    return rebuilding
  }

  return {
    refresh,
    /** Never waits. Returns null before the first build. */
    get(): string | null {
      if (!on()) return null
      if (!block || now() - block.at > ttlMs) void refresh()
      return block?.text || null
    },
    /** Forgets the block, and the result of a rebuild in flight. */
    reset(): void {
      generation++
      block = undefined
      rebuilding = undefined
    },
  }
}

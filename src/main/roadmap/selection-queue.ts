import type { RoadmapResult } from '../../shared/roadmap/roadmap.ts'
import { NOT_SAVED, type RoadmapOwner } from './roadmap-calls.ts'

interface SelectionQueueOptions {
  generation(): number
  account(): Promise<string | undefined>
  save(key: string, owner: RoadmapOwner): Promise<RoadmapResult>
  /** Called only for the latest selection. */
  publish(result: RoadmapResult): void
}

/**
 * Returns the function that makes a project the active one. The writes run one after another, so that the last
 * choice wins; one that a later choice or a change of the account has overtaken is reported as not saved.
 */
export function createRoadmapSelectionQueue({ generation, account, save, publish }: SelectionQueueOptions) {
  let latest = {}
  let last: Promise<unknown> = Promise.resolve()

  async function select(
    key: string,
    own: object,
    earlier: Promise<unknown>,
    madeAt: number,
    madeBy: Promise<string | undefined>,
  ): Promise<RoadmapResult> {
    const owner = await madeBy.catch(() => undefined)
    await earlier
    const isOwned = async () => owner !== undefined && (await account()) === owner && generation() === madeAt
    if (!owner || !(await isOwned())) return NOT_SAVED
    const result = await save(key, { account: owner, generation: madeAt })
    if (!(await isOwned()) || own !== latest) return NOT_SAVED
    if (result.ok && result.saved !== false) publish(result)
    return result
  }

  return (key: string): Promise<RoadmapResult> => {
    const own = {}
    latest = own
    const selected = select(key, own, last, generation(), account()).catch(() => NOT_SAVED)
    last = selected
    return selected
  }
}

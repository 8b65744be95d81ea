import type { RoadmapRequest } from '../../shared/backend/protocol/roadmap.ts'
import type { RoadmapResult, RoadmapStore } from '../../shared/roadmap/roadmap.ts'
import { asObject } from '../../shared/util/json.ts'
import { listOf } from '../../shared/util/present.ts'
import type { EdgeClientDeps } from '../backend/call-frame.ts'
import { callEdgeJson } from '../backend/calls.ts'
import { modelTierHeaderValue } from '../backend/model-tier.ts'
import type { KeptLists } from './kept-lists.ts'

/** An assessment may wait for a model. */
const SPEC = { fn: 'project-roadmap', timeoutMs: 180_000, maxReplyBytes: 16_000_000 }

/** The answer to a change that no longer belongs to the account that is signed in. */
export const NOT_SAVED = { ok: false, saved: false } as const satisfies RoadmapResult

/** The sign-in under which a change was made. It grows with each sign-in and sign-out. */
export interface RoadmapOwner {
  account: string
  generation: number
}

interface CallsDeps {
  access: EdgeClientDeps
  lists: Pick<KeptLists, 'visible' | 'unmarkRoadmapDeleted'>
  /** The id of the account that is signed in. */
  account(): Promise<string | undefined>
  generation(): number
}

const storeOf = (value: unknown): RoadmapStore | null =>
  asObject(asObject(value)?.projects) ? (value as RoadmapStore) : null

/** Returns the function that asks the service for the account's roadmaps. It never rejects. */
export function createRoadmapCalls({ access, lists, account, generation }: CallsDeps) {
  const currentAccount = () => account().catch(() => undefined)
  return async (request: RoadmapRequest, owner?: RoadmapOwner): Promise<RoadmapResult> => {
    const caller = await currentAccount()
    if (!caller) return { ok: false, signedOut: true }
    if (owner && (owner.account !== caller || owner.generation !== generation())) return NOT_SAVED

    const { ok, status, body } = await callEdgeJson(
      { body: request, model: modelTierHeaderValue() },
      access,
      {},
      SPEC,
    )
    // The next account must not see the roadmaps of this one.
    if ((await currentAccount()) !== caller) return NOT_SAVED
    if (status === 404 && typeof body?.error !== 'string') return { ok: false, unavailable: true }
    if (!ok || !body) return { ok: false }

    const store = storeOf(body.store)
    const active = store?.active_repo
    // A project that was removed before is wanted again once it is mapped or planned anew.
    const isWanted =
      request.mode === 'from_idea' || (request.mode === 'map_folder' && request.repo_full_name === active)
    if (isWanted && active) lists.unmarkRoadmapDeleted(active)
    return {
      ok: true,
      connected: body.connected === true,
      repos: listOf(body.repos),
      store: store && lists.visible(store),
      ...(typeof body.saved === 'boolean' && { saved: body.saved }),
    }
  }
}

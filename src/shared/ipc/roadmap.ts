import type { RoadmapDispatchReply, RoadmapDispatchRequest, RoadmapOffer } from '../roadmap/dispatch.ts'
import type { RoadmapResult, StackPlan } from '../roadmap/roadmap.ts'
import './ipc.ts'

/** A folder that the user has mapped. "local:" and the name is its project's key. */
export interface RoadmapFolder {
  name: string
  path: string
}

declare module './ipc.ts' {
  interface BackgroundOps {
    'jarn:roadmap:get': () => RoadmapResult
    'jarn:roadmap:setActive': (key: string) => RoadmapResult
    /** Assesses a project again. */
    'jarn:roadmap:refresh': (key: string) => RoadmapResult
    /** Assesses a folder. The signals are those of `jarn:projects:signals`. */
    'jarn:roadmap:refreshLocal': (name: string, folder: string, signals: unknown) => RoadmapResult
    'jarn:roadmap:folders': () => RoadmapFolder[]
    /** Lets the user choose a project's folder. Null when they cancel. */
    'jarn:roadmap:chooseFolder': () => RoadmapFolder | null
    'jarn:roadmap:removeProject': (key: string, folder: string | null) => RoadmapResult
    'jarn:roadmap:removeFolder': (folder: string) => { ok: boolean }
    'jarn:roadmap:saveStackPlan': (key: string, plan: StackPlan) => RoadmapResult
    /** Plans a project that has no code yet. */
    'jarn:roadmap:fromIdea': (idea: string) => RoadmapResult
    /** A text is a step's id. */
    'jarn:roadmap:dispatch': (request: RoadmapDispatchRequest | string) => RoadmapDispatchReply
  }
  interface SetupEvents {
    /** To the character page only: each read of the roadmaps sends one. Null when there is nothing to offer. */
    'roadmap:offer': (offer: RoadmapOffer | null) => void
  }
}

import { createContext, use } from 'react'
import { StyleInForce, styleMemoryOn } from '../../shared/answer-style/style-in-force.ts'
import { createStills } from '../../shared/character/stills.ts'
import { createPageMemory } from '../../shared/memory/page-memory.ts'
import { createPageChoices } from '../../shared/user-settings/page-choices.ts'

export type PageData = ReturnType<typeof createPageData>

/** What the pages keep for as long as the island's window lives, such as the account's choices. */
function createPageData(page: Window) {
  const { jarnMemory: bridge, localStorage: storage } = page
  const memory = createPageMemory({
    bridge,
    storage,
    sources: {
      userModelLines: () => [],
      roadmapProjects: () => [],
      matchRoadmapProject: () => null,
      resolveProjectName: () => null,
    },
  })
  return {
    choices: createPageChoices(page),
    stills: createStills(),
    memory,
    style: new StyleInForce(memory, styleMemoryOn(storage)),
  }
}

/** Creates the data when the first page asks for it, so that an island without open pages loads none. */
export function createPageDataSource(page: Window): () => PageData {
  let data: PageData | undefined
  return () => {
    data ??= createPageData(page)
    return data
  }
}

export const PageDataContext = createContext<() => PageData>(() => {
  throw new Error('the page is not inside the island')
})

export const usePageData = (): PageData => use(PageDataContext)()

/*
 * Builds small commands, topics and packs for tests and runs the knowledge service over them. The
 * builders spread the caller's partial last, so a test states just the fields it is about.
 */
import type { AtlasCommand, AtlasKnowledgePack, AtlasTopic } from '../../../shared/atlas/document.ts'
import { createAtlasKnowledge, type KnowledgeDeps } from './knowledge.ts'
import { BUNDLED_TOOLS } from './tools/bundled-tools.ts'

const PAGE = 'https://docs.test/page'

export const command = (name: string, summary = '', rest: Partial<AtlasCommand> = {}): AtlasCommand => ({
  name,
  summary,
  sourceUrl: PAGE,
  ...rest,
})

export const topic = (title: string, rest: Partial<AtlasTopic> = {}): AtlasTopic => ({
  id: title.toLowerCase().replaceAll(' ', '-'),
  title,
  summary: '',
  steps: [],
  uiLabels: [],
  sourceUrl: `${PAGE}#${title.length}`,
  fetchedAt: '2026-12-01',
  ...rest,
})

export const packOf = (toolId: string, pack: Partial<AtlasKnowledgePack> = {}): AtlasKnowledgePack => ({
  app: { toolId },
  source: 'docs',
  topics: [],
  ...pack,
})

/** The knowledge service over the given packs. */
export function knowledgeOf(packs: readonly AtlasKnowledgePack[], deps: Partial<KnowledgeDeps> = {}) {
  // `deps` is spread last and not merged deeply, so a test that passes its own `store` replaces
  // all three store methods.
  return createAtlasKnowledge({
    store: {
      loadToolPack: () => true,
      lookupKnowledge: (key) => packs.filter(({ app }) => key === `tool:${app.toolId}`),
      rejected: () => [],
    },
    tools: BUNDLED_TOOLS,
    lessonsFor: () => [],
    installedApps: () => ['Adobe Photoshop 2026', 'Mail', 'Notes', 'Preview'],
    requestDocs() {},
    // The clock stands 28 days after the `fetchedAt` that `topic` fills in, so ages don't depend
    // on the day of the run.
    now: () => Date.parse('2026-12-29'),
    log() {},
    ...deps,
  })
}

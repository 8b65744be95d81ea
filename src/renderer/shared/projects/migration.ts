/*
 * Refiles stored memories under the project that each one points to, then hands their dashboard
 * links to `learnDashboard`. The work goes in order: collect project names from all items, rewrite
 * the items with those names at hand, read the result back for links, and set the marker once the
 * rewrite is saved.
 */
import { PAGE_KEYS } from '../../../shared/kept/page-keys.ts'
import { isRecallable, type MemoryItem } from '../../../shared/memory/item.ts'
import { wholeWords } from '../../../shared/util/phrase-pattern.ts'
import type { PageMemory } from '../memory/page-memory.ts'
import type { PageStorage } from '../memory/store/backing.ts'
import { canonicalProjectName, dashboardOf } from './dashboards.ts'
import { isProjectName, projectFromTitle } from './names.ts'
import { PROJECT_CLAIM_PREFIX, type ProjectLearning } from './project-learning.ts'

const MIGRATION_KEY = PAGE_KEYS.projectsMovedAt.at
const BENCH_RE = /\bjarn[-_](?:bench|smoke|e2e)\b/i
/**
 * Ends on a word character, so the full stop after an address in a sentence stays out of the name.
 */
const REPOSITORY_RE = /github\.com\/[\w-]+\/[\w.-]*\w/i

const legacyProjectOf = ({ text, entities }: MemoryItem, known: readonly string[]): string | undefined =>
  dashboardOf(entities.url)?.project ??
  (projectFromTitle(entities.file ?? '') ?? projectFromTitle(text))?.name ??
  dashboardOf(`https://${REPOSITORY_RE.exec(text)?.[0]}`)?.project ??
  known.find((name) => wholeWords(name).test(text)) ??
  (isProjectName(entities.project) ? entities.project : undefined)

/** Once for each install, moves the items that older versions filed under a site or an app to their projects. */
export async function migrateProjectScopes(
  memory: PageMemory,
  storage: PageStorage,
  learnDashboard: ProjectLearning['learnDashboard'],
): Promise<void> {
  // With memory switched off no marker is set, so a later call can still do the move.
  if (storage.getItem(MIGRATION_KEY) || !memory.memoryEnabled()) return
  const items = memory.readMemory()
  // This first pass has no known names to look for. Sorting the longest first lets "web-app" win
  // over "web" when a text contains both.
  const known = [...new Set(items.flatMap((item) => legacyProjectOf(item, []) ?? []))].sort(
    (a, b) => b.length - a.length,
  )
  const { changed, dropped } = memory.rewriteMemory((item) => {
    // Test runs are dropped by returning null, but not when the user pinned the item or it is
    // marked explicit.
    if (item.source !== 'explicit' && !item.pinned && BENCH_RE.test(item.text)) return null
    // An item with a project id was filed by a current version, perhaps on another machine.
    if (!isRecallable(item) || item.claimKey?.startsWith(PROJECT_CLAIM_PREFIX) || item.entities.projectId)
      return item
    const found = legacyProjectOf(item, known)
    // Without a find, `project` becomes undefined on purpose of the spread order, which clears an
    // old site or app name.
    return { ...item, entities: { ...item.entities, project: found && canonicalProjectName(found, items) } }
  })
  const isSaved = memory.memoryPersisted()

  let dashboards = 0
  for (const { entities } of memory.readMemory()) {
    const link = dashboardOf(entities.url)
    // Some links name no project, Supabase's for one; the project that the rewrite has just filed
    // stands in.
    const project = link?.project ?? entities.project
    if (!link || !project) continue
    learnDashboard(project, link)
    dashboards++
  }
  // If saving failed, the marker stays unset and the next call repeats the whole move, links
  // included.
  if (!(await isSaved)) return
  storage.setItem(MIGRATION_KEY, String(Date.now()))
  console.log(
    `[jarn-project] memory re-scoped: ${changed} item(s) moved to their project, ${dropped} test run(s) removed, ${dashboards} dashboard link(s) filed`,
  )
}

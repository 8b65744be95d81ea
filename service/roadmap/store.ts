/*
 * Reads and writes the roadmaps of one account in an SQL table, with roadmap and plan held as JSON
 * text. `store` passes each row through `withPlan`, which fills gaps in the stack with the user's
 * choices, while `find` returns the same data unmerged, in the form that `save` takes.
 */
import type { ProjectRoadmap, RoadmapStore, StackPlan } from '../../src/shared/roadmap/roadmap.ts'
import type { Sql } from '../tables/database.ts'

interface StoredProject {
  roadmap: ProjectRoadmap
  /** The words that the roadmap was drawn from, when there was no code. */
  idea: string
  plan: StackPlan
}

/**
 * Drops names that already carry the mark, so a roadmap that went through `withPlan` before
 * doesn't list a planned tool twice.
 */
const withoutPlanned = (names: readonly string[]) => names.filter((name) => !name.endsWith('(planned)'))

/** Shows what the user has chosen wherever nothing was found. */
function withPlan({ roadmap, plan }: StoredProject): ProjectRoadmap {
  const { framework, hosting, notable_deps } = roadmap.stack
  const planned = (choice: string | undefined) => (choice?.trim() ? [`${choice.trim()} (planned)`] : [])
  const isOpen = (name: string) => name === 'unknown' || name.endsWith('(recommended)')
  // With the choice "Next.js", "unknown" becomes "Next.js (planned)", but a found "React" stays. A
  // blank choice changes nothing.
  const pick = (found: string, choice: string | undefined) =>
    (isOpen(found) ? planned(choice)[0] : undefined) ?? found
  const isChosen = plan.database || plan.backend
  const others = isChosen ? notable_deps.filter((name) => !isOpen(name)) : notable_deps
  // A backend stands in for the framework when no frontend is chosen. With both, it is listed
  // among the tools instead.
  return {
    ...roadmap,
    stack_plan: plan,
    stack: {
      framework: pick(framework, plan.frontend || plan.backend),
      hosting: pick(hosting, plan.hosting),
      notable_deps: [
        ...withoutPlanned(others),
        ...planned(plan.database),
        ...planned(plan.frontend && plan.backend),
      ],
    },
  }
}

export type RoadmapProjects = ReturnType<typeof openRoadmaps>

/** The roadmaps of one account. */
export function openRoadmaps(sql: Sql, userId: string) {
  return {
    store(): RoadmapStore {
      // The order matters: the first row counts as active when none is marked.
      const rows = sql.all`SELECT key, roadmap, plan, is_active FROM roadmaps WHERE user_id = ${userId} ORDER BY rowid`
      const projects = rows.map(({ key, roadmap, plan }) => {
        // `withPlan` ignores the idea, so the query doesn't read it.
        const stored = { roadmap: JSON.parse(String(roadmap)), plan: JSON.parse(String(plan)), idea: '' }
        return [String(key), withPlan(stored)] as const
      })
      const active = rows.find(({ is_active }) => is_active === 1) ?? rows[0]
      return {
        version: 1,
        active_repo: active ? String(active.key) : null,
        projects: Object.fromEntries(projects),
      }
    },

    find(key: string): StoredProject | undefined {
      const row = sql.get`SELECT roadmap, idea, plan FROM roadmaps WHERE user_id = ${userId} AND key = ${key}`
      return (
        row && {
          roadmap: JSON.parse(String(row.roadmap)),
          idea: String(row.idea),
          plan: JSON.parse(String(row.plan)),
        }
      )
    },

    /** The key of an idea with this name, in any case. */
    ideaNamed(name: string): string | undefined {
      const row = sql.get`SELECT key FROM roadmaps WHERE user_id = ${userId} AND lower(key) = ${`idea:${name}`.toLowerCase()}`
      return row && String(row.key)
    },

    /** The same idea keeps its key; another one of the same name gets a number. */
    freeIdeaKey(name: string, idea: string): string {
      const keyAt = (count: number) => (count === 1 ? `idea:${name}` : `idea:${name} ${count}`)
      let count = 1
      // Stops at a key that is free or holds this very idea. If "idea:Shop" holds another idea,
      // the next try is "idea:Shop 2".
      for (let known = this.find(keyAt(count)); known && known.idea !== idea; known = this.find(keyAt(count)))
        count++
      return keyAt(count)
    },

    save({ roadmap, idea, plan }: StoredProject): void {
      const { full_name: key } = roadmap.repo
      // A new row starts inactive. On a conflict `is_active` is left out of the update, so saving
      // the active project again keeps it active.
      sql.run`INSERT INTO roadmaps VALUES (${userId}, ${key}, ${JSON.stringify(roadmap)}, ${idea}, ${JSON.stringify(plan)}, 0)
        ON CONFLICT (user_id, key) DO UPDATE SET roadmap = excluded.roadmap, idea = excluded.idea, plan = excluded.plan`
    },

    /** Changes nothing when there is no such project. */
    setActive: (key: string): void =>
      void sql.run`UPDATE roadmaps SET is_active = (key = ${key}) WHERE user_id = ${userId}
        AND EXISTS (SELECT 1 FROM roadmaps WHERE user_id = ${userId} AND key = ${key})`,

    // Removing the active project marks no other one; `store` then falls back to the first row.
    remove: (key: string): void =>
      void sql.run`DELETE FROM roadmaps WHERE user_id = ${userId} AND key = ${key}`,
  }
}

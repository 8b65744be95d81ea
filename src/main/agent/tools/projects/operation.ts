import type { Act } from '../../../safety/orders/act.ts'
import type { ToolReceipt, ToolRunContext } from '../../loop/tool-contract.ts'

export interface ProjectStep extends ToolRunContext {
  /** The project's folder; empty for an operation without a project. */
  folder: string
}

/** One action of the tool. Its description for the planner is in `shared/loop/plan/tools/projects.ts`. */
interface ProjectOperation {
  /** The step's target is no project that exists. */
  withoutProject?: true
  /** The question that the user must agree to first. An operation without one only reads. */
  question?(step: ProjectStep): string | Promise<string>
  /** What it does without a question, where the user's own words order it. */
  act?(step: ProjectStep): Act | undefined
  run(step: ProjectStep): Promise<ToolReceipt>
  /** Answers about a project that has no folder here. Resolves to null when it isn't known either. */
  runHosted?(context: ToolRunContext, asked: string): Promise<ToolReceipt | null>
}

/** By the names of their actions. */
export type ProjectOperations = Readonly<Record<string, ProjectOperation>>

import type { z } from 'zod'

interface ToolAction {
  description: string
  /** The plan parser raises an effect of "read" or "change" to this one. */
  leastEffect?: 'change' | 'delete'
}

/** What the planner is told about a tool. The texts and the schema's descriptions go into its prompt. */
export interface PlannerTool<Input extends z.ZodType = z.ZodType> {
  description: string
  /** What the step's `target` holds. Absent when the tool does not read it. */
  target?: string
  /** What the step's `text` holds. Absent when the tool does not read it. */
  text?: string
  actions?: Record<string, ToolAction>
  /** The step's `input` as the planner is asked to write it. The tool itself must still check what it gets. */
  input: Input
  /** Whether the action gate judges the tool's changes. */
  gated: boolean
}

export const plannerTool = <Input extends z.ZodType>(tool: PlannerTool<Input>): PlannerTool<Input> => tool

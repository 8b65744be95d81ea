import type { z } from 'zod'

/** What the model is told about one tool of a background worker. */
export interface WorkerToolText<Input extends z.ZodType = z.ZodType> {
  description: string
  /** The descriptions of its members are part of the prompt. The tool itself still checks what it gets. */
  input: Input
}

export const workerTool = <Input extends z.ZodType>(tool: WorkerToolText<Input>): WorkerToolText<Input> =>
  tool

import { isArtifactId, isEmailAddress, isFilePath, isHandleId, isUrl, isWorldId } from './ids.ts'

/** What the ids of an interpretation are checked against. */
export interface BindingContext {
  /** Handle ids that are live in this ask. */
  situation: ReadonlySet<string>
  artifacts: ReadonlySet<string>
  /** Ids that the conversation is about. */
  focus: ReadonlySet<string>
  /** Step ids of this plan and of earlier turns. */
  steps: ReadonlySet<string>
  /** Ids of the steps whose output is a text to write or send, not a report of what was done. */
  sources?: ReadonlySet<string>
  actingTargets?: ReadonlySet<string>
  /** The file that a step of the plan writes. */
  fileTarget?: string
  /** The window or tab that a gated step acts on. */
  gatedScreen?: string
  /** The service that a gated step acts on. */
  gatedService?: string
  readsOnly: boolean
  /** Whether the plan has a step that the action gate judges. */
  gated: boolean
}

export function bindingOk(id: string, context: BindingContext): boolean {
  if (isHandleId(id)) return context.situation.has(id)
  if (isArtifactId(id)) return context.artifacts.has(id)
  if (context.focus.has(id) || context.artifacts.has(id) || context.steps.has(id)) return true
  return isWorldId(id) || isFilePath(id) || isUrl(id) || isEmailAddress(id)
}

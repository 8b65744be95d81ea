import type { ToolRunContext } from '../../../loop/tool-contract.ts'
import { throwIfUnordered } from '../refusal.ts'
import type { Workspace } from '../workspace.ts'
import { shownNames } from './read.ts'

/** Call right before the file is changed. The files beside it tell whether the user's words mean another one. */
export async function throwIfEditUnordered(
  files: Workspace,
  context: ToolRunContext,
  { path, real }: { path: string; real: string },
  text: string,
): Promise<void> {
  const beside = (await shownNames(files, files.home.rules.dirname(real))) ?? []
  await throwIfUnordered(context, { does: 'edit', at: files.home.placeOf(path), text, beside })
}

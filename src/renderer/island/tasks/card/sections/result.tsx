import { useMemo } from 'react'
import type { ResultArtifact } from '../../../../../shared/answers/results/records.ts'
import { parseTaskResult } from '../../../../../shared/answers/results/task/result.ts'
import { TaskInline } from '../../../results/inline.tsx'
import { ResultBlocks } from '../../../results/result-blocks.tsx'

interface TaskResultProps {
  text: string
  /** What relative paths in the text start from. */
  root?: string
  onOpenFile(path: string): void
}

/** What the task came to, in the worker's words. The text can hold anything, so it is never read as markup. */
export function TaskResult({ text, root, onOpenFile }: TaskResultProps) {
  const { blocks } = useMemo(() => parseTaskResult(text, root), [text, root])
  const open = ({ kind, target }: ResultArtifact) =>
    kind === 'web' ? void window.jarn.openUrl(target) : onOpenFile(target)
  return (
    <ResultBlocks
      blocks={blocks}
      inline={(line) => <TaskInline text={line} artifactRoot={root} onOpen={open} />}
    />
  )
}

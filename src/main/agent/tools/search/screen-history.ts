import { trimmedText } from '../../../../shared/util/cut-text.ts'
import type { ScreenHistory } from '../../../desktop/perception/timeline/history.ts'
import type { LoopTool } from '../../loop/tool-contract.ts'
import { found, free, wordsOf } from './free-tool.ts'

/** Reads what the user's screen showed earlier. */
export const screenHistoryTool = ({ search }: Pick<ScreenHistory, 'search'>): LoopTool =>
  free(async ({ step }) =>
    found(
      search({
        query: wordsOf(step),
        since: trimmedText(step.input.since),
        last_n: Number(step.input.last_n) || 0,
      }),
      { from: 'your screen history' },
    ),
  )

import type { GuideController } from '../../controller/guide-controller.ts'

/** Whether an ask runs, and no question is up that the next words may answer. */
export const isAskBesideTask = ({ task, questions }: GuideController): boolean =>
  task.active && !questions.isUp

/** Shows and says an answer without ending the running task. */
export function answerBesideTask(
  { island, speaker }: GuideController,
  { line, spoken = line }: { line: string; spoken?: string },
): void {
  island.narrate(line)
  speaker.voice(spoken)
}

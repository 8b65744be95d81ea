import type { GuideController } from '../../controller/guide-controller.ts'

/** Whether the ask was made while a task runs, and neither changes that task nor meets a question that is up. */
export const isAskBesideTask = ({ task, questions, steering }: GuideController, ask: string): boolean =>
  task.active && !questions.isUp && !steering.isMidTaskSteer(ask)

/** Shows and says an answer without ending the running task. */
export function answerBesideTask(
  { island, speaker }: GuideController,
  { line, spoken = line }: { line: string; spoken?: string },
): void {
  island.narrate(line)
  speaker.voice(spoken)
}

import type { AttachedFiles } from '../../../../shared/loop/planner.ts'
import type { LoopRequest } from '../../../../shared/loop/request.ts'
import { setNewest } from '../../../../shared/util/set-newest.ts'
import type { Surfaces } from '../../../surfaces/install.ts'

const ASKS_KEPT = 2
/** More images of the largest size would exceed the backend's limit for a request. */
const IMAGES_MAX = 3

function imageOf(dataUrl: string): AttachedFiles['images'][number] {
  return {
    media_type: dataUrl.slice('data:'.length, dataUrl.indexOf(';')),
    data: dataUrl.slice(dataUrl.indexOf(',') + 1),
  }
}

/** The files that the user attached in the island. They belong to the next ask, and to an ask that follows it. */
export function createAskAttachments(tray: Pick<Surfaces, 'attachedFiles' | 'clearAttachments'>) {
  const byAsk = new Map<string, AttachedFiles>()
  return {
    of: (askId: string): AttachedFiles | undefined => byAsk.get(askId),

    take({ ask_id, follows }: LoopRequest): void {
      const { text, images } = tray.attachedFiles()
      tray.clearAttachments()
      const leftOut = images.length - IMAGES_MAX
      const taken = {
        text: leftOut > 0 ? `${text}\n(${leftOut} more attached images could not be sent.)`.trim() : text,
        images: images.slice(0, IMAGES_MAX).map(imageOf),
      }
      const files = text || images.length > 0 ? taken : follows && byAsk.get(follows)
      if (files) setNewest(byAsk, ask_id, files, ASKS_KEPT)
    },
  }
}

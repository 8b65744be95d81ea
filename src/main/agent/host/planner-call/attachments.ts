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

/** The user's attached files and pointing mark. They belong to the next ask, and to an ask that follows it. */
export function createAskAttachments({ attached }: Pick<Surfaces, 'attached'>) {
  const byAsk = new Map<string, { files: AttachedFiles; paths: string[] }>()
  return {
    of: (askId: string): AttachedFiles | undefined => byAsk.get(askId)?.files,
    pathsOf: (askId: string): readonly string[] => byAsk.get(askId)?.paths ?? [],

    /** Sets `pointing` on a spoken ask whose hold drew a mark. */
    withPointing(request: LoopRequest): LoopRequest {
      // The page reports the start through its log, which may arrive after the request.
      attached.notePointingAskStart(request.ask_id, request.via)
      return attached.hasMarkFor(request.ask_id) ? { ...request, pointing: true } : request
    },

    async take({ ask_id, follows }: LoopRequest): Promise<void> {
      const { text, images } = await attached.attachedContextSettled(ask_id)
      const paths = attached.files.paths()
      attached.clearAttachments(ask_id)
      const leftOut = images.length - IMAGES_MAX
      const taken = {
        text: leftOut > 0 ? `${text}\n(${leftOut} more attached images could not be sent.)`.trim() : text,
        images: images.slice(0, IMAGES_MAX).map(imageOf),
      }
      const own = text || images.length > 0 ? { files: taken, paths } : undefined
      const kept = own ?? (follows && byAsk.get(follows))
      if (kept) setNewest(byAsk, ask_id, kept, ASKS_KEPT)
    },
  }
}

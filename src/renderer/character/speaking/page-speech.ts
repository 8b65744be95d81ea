import { withoutWaiting } from '../../shared/bridge/without-waiting.ts'
import type { RecentConversation } from '../../shared/conversation/recent-conversation.ts'
import { Speech } from './speech.ts'

const HINT_MS = 4000

/** The page's speech, which shows the hint about a muted output as a notice on the island. */
export function createPageSpeech({ jarn, localStorage }: Window, recent: RecentConversation): Speech {
  const showNotice = (voiceNotice: string) => withoutWaiting(() => jarn.islandUpdate({ voiceNotice }))
  return new Speech({
    recent,
    storage: localStorage,
    outputState: jarn.outputState,
    showHint(line) {
      showNotice(line)
      setTimeout(() => showNotice(''), HINT_MS)
    },
  })
}

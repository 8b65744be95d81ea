import type { TerminalWatchRecord } from '../../../../shared/coding/terminal-watch.ts'
import type { GuideController } from '../../controller/guide-controller.ts'
import type { DeliveryLine } from '../free-line.ts'

/** A typed "yes" would not reach this offer, which only the voice makes. */
const OFFER_RE = / Want me to look\?$/

interface EndNoticesDeps {
  jarn: Pick<Window['jarn'], 'islandPeek' | 'onTerminalWatches'>
  controller: Pick<GuideController, 'island'>
  line: Pick<DeliveryLine, 'liveSession'>
  isMuted(): boolean
}

/** Shows on the island how a followed command ended, while no voice line can say it. */
export function mountEndNotices({ jarn, controller, line, isMuted }: EndNoticesDeps): () => void {
  const handled = new Set<string>()

  async function show(text: string, id: string): Promise<void> {
    // A closed island shows the line by itself.
    const peek = await jarn.islandPeek(text, id).catch(() => null)
    if (!peek?.closed) controller.island.showNotice(text)
  }

  return jarn.onTerminalWatches((records: readonly TerminalWatchRecord[]) => {
    for (const record of records) {
      if (!record.announce || !record.line || handled.has(record.id)) continue
      handled.add(record.id)
      if (isMuted() || !line.liveSession()) void show(record.line.replace(OFFER_RE, ''), record.id)
    }
  })
}

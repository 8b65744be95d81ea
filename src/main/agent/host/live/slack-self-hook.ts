import { pause } from '../../../../shared/util/pause.ts'
import type { WorldFact } from '../../../world/facts/fact.ts'
import { slackParams } from '../../../world/readers/slack/reader.ts'
import { conversationInTitle } from '../../../world/readers/slack/titles.ts'
import { entriesOf } from '../../loop/action-log/entries.ts'
import type { AskHook } from '../base/deps.ts'

const SETTLED_MS = 500
const DIRECT_MESSAGE = /slack:\/\/user\?team=(\w+)&id=(\w+)/

interface SlackSelfDeps {
  facts(): readonly WorldFact[]
  /** The title of the user's front window. */
  frontTitle(): Promise<string | undefined>
  remember(team: string, name: string): Promise<void>
}

/** Learns the user's name in a Slack workspace after an ask that has opened their conversation with themselves. */
export function slackSelfHook({ facts, frontTitle, remember }: SlackSelfDeps): AskHook {
  return {
    async afterAsk({ entries }) {
      const [, team, member] =
        DIRECT_MESSAGE.exec(JSON.stringify(entriesOf(entries, 'plan').map(({ plan }) => plan?.steps))) ?? []
      const { user, workspace_name: workspace } = team ? slackParams(facts(), team) : {}
      if (!team || !workspace || user !== member) return
      const conversation = async () => conversationInTitle((await frontTitle()) ?? '', workspace)
      const name = await conversation()
      await pause(SETTLED_MS)
      // Slack shows the last conversation for a moment.
      if (name && name === (await conversation())) await remember(team, name)
    },
  }
}

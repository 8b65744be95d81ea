/*
 * Rewrites the asks behind a card's buttons through shownAsk, which gets the ask, the words that
 * the card shows and a plain ask made from them. Emails and polls are handled, and other kinds are
 * returned as they are.
 */
import type { NotchEmbed } from '../../../../shared/answers/embeds/schemas.ts'
import { shownAsk } from '../../../../shared/answers/shown-ask.ts'

const REPLY_WORDS = 'reply answer respond write draft email mail message'

/** Lets the buttons of a card order no more than they say. */
export function withShownAsks(embed: NotchEmbed): NotchEmbed {
  if (embed.kind === 'email' && embed.replyPrompt) {
    const { from, fromEmail, subject, replyPrompt } = embed
    // An empty subject adds nothing after the sender.
    const plain = `Reply to ${from}${subject && `, to the email ${JSON.stringify(subject)}`}`
    return { ...embed, replyPrompt: shownAsk(replyPrompt, `${REPLY_WORDS} ${from} ${fromEmail}`, plain) }
  }
  if (embed.kind === 'poll') {
    const options = embed.options.map((option) => {
      const { label, badge = '', detail = '', ask } = option
      return ask ? { ...option, ask: shownAsk(ask, `${label} ${badge} ${detail}`, label) } : option
    })
    return { ...embed, options }
  }
  return embed
}

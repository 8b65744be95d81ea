import { labelMatch } from '../../../../shared/desktop/label-match.ts'
import { amountsIn } from '../../../safety/gate/facts/payment.ts'

/** Signs, emoji and blanks, but none that takes away what it stands before, as in "× Enamel mug" and "⊗ Enamel mug". */
const SIGNS =
  /^(?:(?![✕✖✗✘❌❎➖⛔⛌☒☓🗑🚫🚮🚯🔇🔕🛑\u{1f5d9}\u{1f5f4}-\u{1f5f9}])(?:[\s\p{Po}\p{Ps}\p{Pe}\p{Pi}\p{Pf}\p{Co}+＋⊕<>→←↓▶◀►◄▼▾★☆✓♡\p{Emoji_Modifier}\p{Regional_Indicator}]|\u200d|\ufe0f|\p{Extended_Pictographic}))+/u
const COUNT = /^\d[\d.,]*\+?(?= )/
/** Icon fonts write their pictures as names: "shopping_cart Add to cart", "add Add to cart". */
const ICON = /^(?:[a-z\d]+(?:_[a-z\d]+)+ |([a-z]+) (?=\1(?!\p{L})))/iu

/** The label without what apps set before a control's name: a sign, an icon, a count or a price. */
export function controlName(label: string, wanted: string): string {
  const text = label.trim()
  const [price = ''] = amountsIn(text)
  const [icon = ''] = ICON.exec(text) ?? []
  const before = [SIGNS.exec(text)?.[0], text.startsWith(price) && price, icon, COUNT.exec(text)?.[0]].find(
    Boolean,
  )
  if (!before) return text
  const rest = text.slice(before.length)
  // "remove_circle Enamel mug" does the opposite.
  const isReversed = icon.split(/[_ ]/).some((word) => word && !labelMatch(`${word} ${rest}`, wanted))
  return isReversed ? text : controlName(rest, wanted)
}

// biome-ignore-all lint/suspicious/noArrayIndexKey: rates have no identity but their position
import { useState } from 'react'
import type { EmbedOf } from '../../../shared/answers/embeds/schemas.ts'
import { numberOr } from '../../../shared/util/json.ts'
import { BareInput } from '../../ui/kit/forms/input.tsx'
import kit from '../visuals/visuals.module.css'
import styles from './mini-apps.module.css'
import { type MiniAppProps, useCopyButtons } from './parts/actions.tsx'

/**
 * `morePrecision` takes whichever of the two digit limits keeps more. 99.41936 becomes 99.4194 by
 * its four decimals, while 0.0000123 survives by its three significant digits, where four decimals
 * alone would leave 0. From 100 up, two decimals are the limit: 100.040731 becomes 100.04.
 */
const amountText = (amount: number) =>
  amount.toLocaleString('en-US', {
    maximumFractionDigits: Math.abs(amount) >= 100 ? 2 : 4,
    maximumSignificantDigits: 3,
    roundingPriority: 'morePrecision',
  })

function Converter({ inputValue, inputUnit, conversions = [] }: EmbedOf<'calculator'>) {
  // Kept as text, so that a half-typed number is not rewritten under the cursor. The hook stands
  // before the early return because React needs the same hooks in each render.
  const [typed, setTyped] = useState(String(inputValue))
  if (inputValue === undefined || conversions.length === 0) return null
  // `Number('')` is 0 and not NaN, so an emptied field reaches `numberOr` as 0.
  const input = numberOr(Number(typed), inputValue)
  return (
    <div className={styles.converter}>
      <label className={kit.line}>
        <BareInput
          type="number"
          step="any"
          aria-label={inputUnit ?? 'Input value'}
          value={typed}
          onValueChange={setTyped}
        />
        {inputUnit}
      </label>
      <dl className={styles.stats}>
        {conversions.map(({ label, factor, unit }, index) => (
          <div key={index}>
            <dt className={kit.sub}>{label}</dt>
            <dd>
              {amountText(input * factor)} {unit}
            </dd>
          </div>
        ))}
      </dl>
    </div>
  )
}

/**
 * The converter is keyed by the embed's input value: a new value remounts it and drops what was
 * typed, while new conversions for the same value leave the typed text in place.
 */
export function CalculatorMiniApp({ embed, actions }: MiniAppProps<'calculator'>) {
  const copyButton = useCopyButtons(actions)
  return (
    <>
      <div className={styles.head}>
        <div className={kit.grow}>
          <small className={kit.sub}>{embed.title ?? embed.expression}</small>
          <span className={kit.figure}>{embed.result}</span>
        </div>
        {copyButton(embed.result, 'Result copied')}
      </div>
      <Converter key={embed.inputValue} {...embed} />
      <small className={kit.sub}>{embed.note}</small>
    </>
  )
}

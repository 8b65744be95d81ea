// biome-ignore-all lint/suspicious/noArrayIndexKey: ingredients and steps have no identity but their position
import { useState } from 'react'
import { Button } from '../../ui/kit/controls/button.tsx'
import { Pill } from '../visuals/pill.tsx'
import kit from '../visuals/visuals.module.css'
import type { MiniAppProps } from './parts/actions.tsx'
import { Head } from './parts/head.tsx'
import { TickRow, useTicks } from './parts/ticks.tsx'

export function RecipeMiniApp({ embed }: MiniAppProps<'recipe'>) {
  const { title, prepTime, cookTime, servings, ingredients, steps } = embed
  // Each tab has its own ticks, so they survive a switch to the other one. Both hooks run in every
  // render and in the same order, as React requires, whichever tab is open.
  const tabs = { Items: { texts: ingredients, ...useTicks() }, Steps: { texts: steps, ...useTicks() } }
  // A recipe without ingredients opens on its steps. This is read in the first render only, so a
  // later embed does not move the user to another tab.
  const [open, setOpen] = useState<keyof typeof tabs>(ingredients.length > 0 ? 'Items' : 'Steps')
  // The list below is keyed by `open`, so a switch builds new rows instead of reusing those of the
  // other tab. Only steps get numbers, from 1.
  const { texts, ticked, flip } = tabs[open]
  return (
    <>
      <Head title={title}>
        {(['Items', 'Steps'] as const).map((name) => (
          <Button
            key={name}
            small
            tone={name === open ? 'quiet' : 'plain'}
            aria-pressed={name === open}
            onClick={() => setOpen(name)}
          >
            {name} ({tabs[name].texts.length})
          </Button>
        ))}
      </Head>
      <div className={kit.wrap}>
        <Pill>{prepTime && `Prep ${prepTime}`}</Pill>
        <Pill>{cookTime && `Cook ${cookTime}`}</Pill>
        <Pill>{servings}</Pill>
      </div>
      <ol key={open}>
        {texts.map((text, index) => (
          <TickRow
            key={index}
            text={text}
            number={open === 'Steps' ? index + 1 : undefined}
            ticked={ticked.includes(index)}
            onFlip={() => flip(index)}
          />
        ))}
      </ol>
    </>
  )
}

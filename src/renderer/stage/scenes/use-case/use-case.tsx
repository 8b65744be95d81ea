/*
 * Asks the user to pick one use case from a grid of radio cells. The pick stays in local state
 * until Continue, which writes it to the stage store, passes it to the window bridge without
 * waiting and ends the scene. Arrow keys go through the grid helper, which works with indexes,
 * while the radio group works with ids.
 */
import { useState } from 'react'
import { USE_CASE_OPTIONS, type UseCaseId } from '../../../../shared/backend/use-cases.ts'
import { withoutWaiting } from '../../../shared/bridge/without-waiting.ts'
import { Radio, RadioGroup } from '../../../ui/kit/choices/radio-group.tsx'
import { StageButton } from '../../controls/stage-button.tsx'
import { useScript } from '../../script/script.ts'
import { useStage } from '../../script/stage-context.ts'
import { SceneCard } from '../scene-card.tsx'
import { nextUseCaseGridIndex } from './grid-keys.ts'
import styles from './use-case.module.css'
import { UseCaseIcon } from './use-case-icon.tsx'

/**
 * Gets the focus while nothing is picked. The option list must not be empty.
 */
const FIRST = USE_CASE_OPTIONS[0]!.id

/**
 * Returns undefined when the key leaves the cell unchanged. With four ids, ArrowDown from index 2
 * gives (2 + 2 + 4) % 4 = 0, so the first id is returned.
 */
function moveInGrid({ key }: KeyboardEvent, from: string, ids: string[]): string | undefined {
  const at = ids.indexOf(from)
  const to = nextUseCaseGridIndex(at, key, ids.length)
  return to === at ? undefined : ids[to]
}

/** The user says what Jarn should help with the most, which decides the demos that follow. */
export function UseCase() {
  const { store, setInteractive, setCursorHidden, fly, next } = useStage()
  // Starts with the choice in the store, if there is one.
  const [picked, setPicked] = useState<UseCaseId | null>(store.get().useCase)

  useScript(async ({ say }) => {
    setInteractive(true)
    setCursorHidden(false)
    fly(null)
    await say('u1-use-case')
  })

  function confirm(): void {
    if (!picked) return
    store.set({ useCase: picked })
    withoutWaiting(() => window.jarn.setUseCase(picked))
    // Comes last, so the store already holds the choice when the scene changes.
    next()
  }

  return (
    <SceneCard title="What should I help you with the most?">
      <RadioGroup
        className={styles.grid}
        aria-label="Use"
        value={picked}
        onValueChange={(id) => setPicked(id as UseCaseId)}
        move={moveInGrid}
      >
        {USE_CASE_OPTIONS.map(({ id, label, subtitle, detail }) => (
          <Radio key={id} value={id} className={styles.cell} autoFocus={id === (picked ?? FIRST)}>
            <UseCaseIcon id={id} />
            <strong>{label}</strong>
            <span>{subtitle}</span>
            <small>{detail}</small>
          </Radio>
        ))}
      </RadioGroup>
      <StageButton disabled={!picked} focusableWhenDisabled onClick={confirm}>
        Continue
      </StageButton>
    </SceneCard>
  )
}

import { type KeyboardEvent, useRef, useState } from 'react'
import { USE_CASE_OPTIONS, type UseCaseId } from '../../../../shared/backend/use-cases.ts'
import { withoutWaiting } from '../../../shared/bridge/without-waiting.ts'
import { BareButton } from '../../../ui/kit/controls/button.tsx'
import { StageButton } from '../../controls/stage-button.tsx'
import { useScript } from '../../script/script.ts'
import { useStage } from '../../script/stage-context.ts'
import { SceneCard } from '../scene-card.tsx'
import { nextUseCaseGridIndex } from './grid-keys.ts'
import styles from './use-case.module.css'
import { UseCaseIcon } from './use-case-icon.tsx'

/** The user says what Jarn should help with the most, which decides the demos that follow. */
export function UseCase() {
  const { store, setInteractive, setCursorHidden, fly, next } = useStage()
  const [picked, setPicked] = useState<UseCaseId | null>(store.get().useCase)
  const grid = useRef<HTMLDivElement>(null)

  useScript(async ({ say }) => {
    setInteractive(true)
    setCursorHidden(false)
    fly(null)
    await say('u1-use-case')
  })

  function move(event: KeyboardEvent): void {
    const cells = [...(grid.current?.querySelectorAll('button') ?? [])]
    const from = cells.indexOf(document.activeElement as HTMLButtonElement)
    const to = nextUseCaseGridIndex(from, event.key, cells.length)
    if (to === from) return
    event.preventDefault()
    cells[to]?.focus()
  }
  function confirm(): void {
    if (!picked) return
    store.set({ useCase: picked })
    withoutWaiting(() => window.jarn.setUseCase(picked))
    next()
  }

  const tabStop = picked ?? USE_CASE_OPTIONS[0]?.id
  return (
    <SceneCard title="What should I help you with the most?">
      <div ref={grid} className={styles.grid} role="radiogroup" aria-label="Use" onKeyDown={move}>
        {USE_CASE_OPTIONS.map(({ id, label, subtitle, detail }) => (
          <BareButton
            key={id}
            role="radio"
            aria-checked={id === picked}
            tabIndex={id === tabStop ? 0 : -1}
            className={styles.cell}
            onClick={() => setPicked(id)}
          >
            <UseCaseIcon id={id} />
            <strong>{label}</strong>
            <span>{subtitle}</span>
            <small>{detail}</small>
          </BareButton>
        ))}
      </div>
      <StageButton disabled={!picked} focusableWhenDisabled onClick={confirm}>
        Continue
      </StageButton>
    </SceneCard>
  )
}

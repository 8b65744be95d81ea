import { useEffect } from 'react'
import { useStage } from '../../script/stage-context.ts'

const WORD_MS = 260
const LEVEL_MS = 90

/** While both keys are held, spells the phrase on the notch, as if it were heard word by word. */
export function useNotchListening([first, second]: [boolean, boolean], phrase: string): void {
  const { notch } = useStage()
  const isHeld = first && second
  useEffect(() => {
    if (!isHeld) return
    const words = phrase.split(/\s+/).filter(Boolean)
    let shown = 0
    notch('listening', '')
    const spelling = setInterval(() => {
      shown += 1
      if (shown <= words.length) notch('listening', words.slice(0, shown).join(' '))
      else clearInterval(spelling)
    }, WORD_MS)
    const wave = setInterval(() => notch('level', '', 0.25 + Math.random() * 0.55), LEVEL_MS)
    return () => {
      clearInterval(spelling)
      clearInterval(wave)
    }
  }, [isHeld, phrase, notch])
}

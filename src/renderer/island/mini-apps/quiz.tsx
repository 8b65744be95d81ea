// biome-ignore-all lint/suspicious/noArrayIndexKey: questions and options have no identity but their position
import { useState } from 'react'
import { BareButton, Button } from '../../ui/kit/controls/button.tsx'
import kit from '../visuals/visuals.module.css'
import styles from './mini-apps.module.css'
import type { MiniAppProps } from './parts/actions.tsx'
import { Head } from './parts/head.tsx'

/**
 * Each question goes through two states: open until `picks` has an entry for it, then locked with
 * a verdict and a button that moves `at` on. One step past the last question `current` is
 * undefined and the score is shown, which is also where an empty quiz starts.
 */
function Quiz({ embed: { title, questions } }: MiniAppProps<'quiz'>) {
  const [at, setAt] = useState(0)
  // Entries count options from 1, as `answer` does. Appending keeps them in line with the
  // questions, because a question takes one pick and `at` moves on only after it.
  const [picks, setPicks] = useState<number[]>([])
  const right = questions.filter(({ answer }, index) => picks[index] === answer).length
  const current = questions[at]
  if (!current) return <Head title={title} lines={[`${right} of ${questions.length} right`]} />

  const { question, options, answer, why } = current
  const picked = picks[at]
  // With an answer of 2 the text names `options[1]`. It is computed before a pick as well, but
  // shown only after one.
  const verdict = picked === answer ? 'Right!' : `Not quite. It is “${options[answer - 1]}”.`
  return (
    <>
      <Head title={question} lines={[`Question ${at + 1} of ${questions.length}`]} />
      <ul className={styles.options}>
        {options.map((option, index) => (
          <li key={index}>
            <BareButton
              disabled={picked !== undefined}
              aria-pressed={picked === index + 1}
              data-answer={picked === undefined ? undefined : index + 1 === answer ? 'right' : 'wrong'}
              onClick={() => setPicks([...picks, index + 1])}
            >
              {option}
            </BareButton>
          </li>
        ))}
      </ul>
      {picked !== undefined && (
        <div className={kit.line} role="status">
          <span className={kit.grow}>{[verdict, why].filter(Boolean).join(' ')}</span>
          <Button onClick={() => setAt(at + 1)}>{at + 1 < questions.length ? 'Next' : 'Finish'}</Button>
        </div>
      )}
    </>
  )
}

/** Keyed by content, because every update of the island may bring a new copy of the same quiz. */
export function QuizMiniApp(props: MiniAppProps<'quiz'>) {
  // Changed questions mount a fresh quiz without picks, while a new title alone keeps the
  // progress.
  return <Quiz key={JSON.stringify(props.embed.questions)} {...props} />
}

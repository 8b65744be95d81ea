/*
 * Renders a static presentation window around one lecture slide. The diagram on the slide comes
 * from the same stage list that the demo script speaks from, so the picture and the explanation
 * keep the same order. Toolbar, thumbnails and notes are fixed decoration.
 */
import { ArrowDown, Clipboard, List, MonitorPlay, Redo2, Save, Share, SquarePlus, Undo2 } from 'lucide-react'
import { DemoWindow } from '../shared/demo-window.tsx'
import { WindowControls } from '../shared/window-controls.tsx'
import { RESPIRATION_STAGES } from './respiration.ts'
import styles from './slides-mock.module.css'

const SLIDES = ['Mitochondria', 'Redox carriers', 'Energetics', 'Regulation']
/**
 * Zero-based index into SLIDES, so 2 selects "Energetics", the thumbnail that fits the slide
 * shown. Reordering SLIDES means adjusting it.
 */
const CURRENT = 2

/**
 * The texts double as React keys, so no two notes may be equal.
 */
const NOTES = [
  'Stoichiometric yield depends on the P/O ratio of each reduced carrier (NADH ≈ 2.5, FADH₂ ≈ 1.5).',
  'Cytosolic NADH enters via the malate–aspartate or the glycerol-3-phosphate shuttle.',
  'Chemiosmotic coupling: the electrochemical potential of H⁺ drives rotary catalysis.',
  'Proton leak and transport costs lower the theoretical maximum of 38 ATP.',
]

/**
 * Carries two levels of anchors: the list is what the user circles, and its items are what the
 * script highlights one after another. An arrow precedes a stage except the first, so three stages
 * get two arrows.
 */
const Slide = () => (
  <section className={styles.slide}>
    <h2>Energetics of aerobic respiration</h2>
    <ol data-anchor="slide-diagram">
      {RESPIRATION_STAGES.map(({ id, name, onSlide }, i) => (
        <li key={id} data-anchor={`slide-${id}`}>
          {i > 0 && <ArrowDown size={18} />}
          <strong>{name}</strong>
          {onSlide}
        </li>
      ))}
    </ol>
    <ul>
      {NOTES.map((note) => (
        <li key={note}>{note}</li>
      ))}
    </ul>
  </section>
)

/** The drawn window of a presentation app with a dense lecture slide. */
export const SlidesMock = ({ active }: { active?: boolean }) => (
  <DemoWindow width={1080} height={590} active={active} className={styles.app}>
    <header>
      <WindowControls />
      <Save size={14} />
      <Undo2 size={14} />
      <Redo2 size={14} />
      <strong>Lecture 9: Cellular respiration</strong>
      <span>
        <MonitorPlay size={14} />
        Present
      </span>
      <span>
        <Share size={13} />
        Share
      </span>
    </header>
    <nav>
      <span>
        <Clipboard size={16} />
        Paste
      </span>
      <span>
        <SquarePlus size={16} className={styles.new} />
        New slide
      </span>
      <hr />
      <span>Arial, 18</span>
      <b>B</b>
      <i>I</i>
      <List size={15} />
    </nav>
    <ol className={styles.thumbnails}>
      {SLIDES.map((title, i) => (
        <li key={title} data-selected={i === CURRENT || undefined}>
          <span>{title}</span>
        </li>
      ))}
    </ol>
    <main>
      <Slide />
    </main>
  </DemoWindow>
)

/*
 * Holds the table lesson: caption texts with their start times, and a drawing whose strokes and
 * words have delays on the same clock. Nothing links the two, so moving a caption means moving its
 * strokes too; the rows caption starts at 3.3 s and the first row line at 3.4 s.
 */
import { Stroke, Word } from './primitives.tsx'

/** Each caption with the second at which it starts. */
export const LINES = [
  { at: 0.1, text: 'This whole thing is a table.' },
  { at: 3.3, text: 'It is made up of rows, stacked from top to bottom.' },
  { at: 6.7, text: 'Each row is split into columns.' },
  { at: 9.8, text: 'Each small box is a cell, and it holds one fact.' },
]

/**
 * Coordinates fit the 400 by 280 view box. The lines at about y 129 and 177 cut the outline, about
 * 80 to 225, into three rows.
 */
export function TableDrawing() {
  return (
    <>
      <Stroke d="M78 82Q200 77 323 81Q326 152 322 225Q200 229 80 225Q76 152 80 78" delay={0.2} dur={1.6} />
      <Word x={200} y={32} size={24} delay={1.8} bold>
        table
      </Word>

      <Stroke d="M80 129Q200 125 323 129" delay={3.4} />
      <Stroke d="M79 177Q200 181 323 176" delay={4.1} />
      <Stroke d="M62 92Q59 152 62 214M55 204L62 215L69 204" delay={4.9} cls="accent" />
      <Word x={46} y={152} size={17} delay={5.4} rotate={-90}>
        rows
      </Word>

      <Stroke d="M160 80Q163 152 160 226" delay={6.8} dur={0.7} />
      <Stroke d="M242 79Q239 152 242 226" delay={7.4} dur={0.7} />
      <Stroke d="M92 243Q200 246 310 243M300 236L311 243L300 250" delay={8.1} cls="accent" />
      <Word x={200} y={267} size={17} delay={8.6}>
        columns
      </Word>

      <Stroke d="M249 136Q283 133 316 136L316 170Q283 173 248 170L249 133" delay={9.9} cls="accent" />
      <Word x={282} y={160} size={19} delay={10.7} bold>
        42
      </Word>
      <Stroke d="M360 122Q354 150 330 153M338 146L329 153L339 158" delay={11.1} dur={0.5} cls="accent" />
      <Word x={361} y={113} size={17} delay={11.5} rotate={-6}>
        cell
      </Word>
    </>
  )
}

/*
 * Shows the glass surfaces over busy backgrounds, and times how long it takes to draw a page into
 * a canvas. Most samples are small components that keep just enough state to be tried by hand, and
 * the record at the end pairs them with a height and, where a click leads to the state to show, a
 * `play` step. Those steps search the whole document and often take the first match, so they rely
 * on the order of the markup and on one sample per document. The chips and the page picture paint
 * on a canvas of their own.
 */
import { ArrowUpRight, Mic } from 'lucide-react'
import { useMemo, useState } from 'react'
import { RangeSlider } from '../../../../src/renderer/ui/glass/controls/drawn/range-slider.tsx'
import { GlassButton } from '../../../../src/renderer/ui/glass/controls/glass-button.tsx'
import { gatherPage } from '../../../../src/renderer/ui/glass/page-lean/gather-page.ts'
import { drawDom } from '../../../../src/renderer/ui/glass/painter/draw-dom.ts'
import { GlassPopoverContent } from '../../../../src/renderer/ui/glass/popover/glass-popover-content.tsx'
import { GlassPopoverTrigger } from '../../../../src/renderer/ui/glass/popover/glass-popover-trigger.tsx'
import { GlassBuds } from '../../../../src/renderer/ui/glass/surfaces/glass-buds.tsx'
import { GlassCard } from '../../../../src/renderer/ui/glass/surfaces/glass-card.tsx'
import {
  GlassDialogClose,
  GlassDialogContent,
  GlassDialogFooter,
} from '../../../../src/renderer/ui/glass/surfaces/glass-dialog.tsx'
import { GlassInputError } from '../../../../src/renderer/ui/glass/surfaces/glass-input-error.tsx'
import { GlassLayer } from '../../../../src/renderer/ui/glass/surfaces/glass-layer.tsx'
import { GlassReveal } from '../../../../src/renderer/ui/glass/surfaces/glass-reveal.tsx'
import { hazeLayers } from '../../../../src/renderer/ui/glass/surfaces/haze.ts'
import { BareButton } from '../../../../src/renderer/ui/kit/controls/button.tsx'
import { Field, FieldLabel } from '../../../../src/renderer/ui/kit/forms/field.tsx'
import { Input } from '../../../../src/renderer/ui/kit/forms/input.tsx'
import { Dialog, DialogDescription, DialogTitle } from '../../../../src/renderer/ui/kit/popups/dialog.tsx'
import {
  Popover,
  PopoverClose,
  PopoverDescription,
  PopoverTitle,
  PopoverTrigger,
} from '../../../../src/renderer/ui/kit/popups/popover.tsx'
import type { ControlSample } from './control-sample.ts'

/**
 * In CSS pixels. The painting, the box that shows it and the backdrop of the chips all use this
 * size, so that they cover each other exactly.
 */
const SIZE = { width: 560, height: 300 }

/** A picture of a busy desktop: stripes, text and strong colours. */
function paintDesktop(): HTMLCanvasElement {
  // The canvas has twice the size, 1120 by 600, to stay sharp on dense screens. The scale below
  // lets the rest of the drawing count in CSS pixels.
  const canvas = Object.assign(document.createElement('canvas'), {
    width: SIZE.width * 2,
    height: SIZE.height * 2,
  })
  const ctx = canvas.getContext('2d')!
  ctx.scale(2, 2)
  const colours = ['#f4f1ea', '#10131a', '#e4572e', '#2e86de', '#ffc857', '#1b998b']
  for (let x = 0; x < SIZE.width; x += 14) {
    // 560 / 14 gives 40 stripes, and the six colours repeat: the stripe at x = 84 is number 6 and
    // gets the first colour again.
    ctx.fillStyle = colours[(x / 14) % 6]!
    ctx.fillRect(x, 0, 14, SIZE.height / 2)
  }
  // The lower half is white on the left and nearly black on the right, so that glass can be seen
  // over both extremes.
  ctx.fillStyle = '#fff'
  ctx.fillRect(0, SIZE.height / 2, SIZE.width / 2, SIZE.height / 2)
  ctx.fillStyle = '#0c0d10'
  ctx.fillRect(SIZE.width / 2, SIZE.height / 2, SIZE.width / 2, SIZE.height / 2)
  ctx.font = '13px sans-serif'
  // The baselines run from 168 to 294 in steps of 18, which makes eight lines of text on each
  // side.
  for (let y = SIZE.height / 2 + 18; y < SIZE.height; y += 18) {
    ctx.fillStyle = '#222'
    ctx.fillText('The quick brown fox jumps over the lazy', 8, y)
    ctx.fillStyle = '#ddd'
    ctx.fillText('The quick brown fox jumps over the lazy', SIZE.width / 2 + 8, y)
  }
  return canvas
}

function Card() {
  // A click makes the label longer, from "Allow" to "Allowed", so the button has to change its
  // width while it is in use. The Continue button further down passes on the place of the click,
  // in coordinates of the window.
  const [label, setLabel] = useState('Allow')
  return (
    <>
      <div className="busy" />
      <GlassCard style={{ width: 300, margin: 20 }}>
        <strong>You’re in control</strong>
        <p>Nothing is sent or bought without your OK. What Jarn sees stays on this computer.</p>
        <div className="row">
          <GlassButton onClick={() => setLabel('Allowed')}>{label}</GlassButton>
          <GlassButton disabled>Not now</GlassButton>
        </div>
      </GlassCard>
      <div className="row">
        <GlassButton size="sm">Small</GlassButton>
        <GlassButton asChild icon={<ArrowUpRight size={16} aria-hidden="true" />}>
          <a href="#help">Read more</a>
        </GlassButton>
        <GlassButton size="lg" material="ink" onClick={({ clientX: x, clientY: y }) => gatherPage({ x, y })}>
          Continue
        </GlassButton>
      </div>
    </>
  )
}

/**
 * The popover starts closed, so that it opens from its trigger as it would for a user. The `play`
 * step of the sample makes that click.
 */
const Menu = () => (
  <>
    <div className="busy" />
    <div className="row" style={{ margin: '40px 0 0 40px' }}>
      <Popover>
        <GlassPopoverTrigger render={<GlassButton />}>Why does Jarn ask?</GlassPopoverTrigger>
        <GlassPopoverContent over="edge" align="start">
          <PopoverTitle>What happens to your screen</PopoverTitle>
          <PopoverDescription>
            Jarn looks when you ask about something. The picture is not stored, and nobody else sees it.
          </PopoverDescription>
          <PopoverClose data-glass-pick="">Got it</PopoverClose>
        </GlassPopoverContent>
      </Popover>
    </div>
  </>
)

/**
 * These are React keys as well as labels, so no two may be the same.
 */
const SORTS = ['Newest first', 'Oldest first', 'By name', 'By size', 'By project']

/** The two other ways in which a panel opens: the first from a button that brings its own colour. */
const Menus = () => (
  <>
    <div className="busy" />
    <div className="row" style={{ gap: 60 }}>
      <Popover>
        <PopoverTrigger
          render={
            <GlassButton data-glass-fill="" style={{ width: 190, background: '#8c1d40', color: '#fff' }} />
          }
        >
          Sort
        </PopoverTrigger>
        <GlassPopoverContent over="edge" opening="menu" matchWidth role="menu" aria-label="Sort">
          {SORTS.map((label) => (
            <BareButton key={label} role="menuitem">
              {label}
            </BareButton>
          ))}
        </GlassPopoverContent>
      </Popover>
      <Popover>
        <PopoverTrigger render={<GlassButton />}>Go to</PopoverTrigger>
        <GlassPopoverContent opening="list" align="start" role="menu" aria-label="Go to">
          {['Today', 'Projects', 'Memories', 'Connections'].map((label) => (
            <BareButton key={label} role="menuitem">
              {label}
            </BareButton>
          ))}
        </GlassPopoverContent>
      </Popover>
    </div>
  </>
)

/**
 * `defaultOpen` shows the question at once, so this sample needs no `play` step.
 */
const Question = () => (
  <>
    <div className="busy" />
    <Dialog alert defaultOpen>
      <GlassDialogContent>
        <DialogTitle>Delete 3 memories?</DialogTitle>
        <DialogDescription>You cannot bring them back.</DialogDescription>
        <GlassDialogFooter>
          <GlassDialogClose>Keep them</GlassDialogClose>
          <GlassDialogClose tone="danger">Delete</GlassDialogClose>
        </GlassDialogFooter>
      </GlassDialogContent>
    </Dialog>
  </>
)

/** A dialog that asks inside one card of the page, and leaves the text beside it as it is. */
const InlineQuestion = () => (
  <>
    <div className="busy" />
    <div className="pane">
      <p>Everything in this pane waits for the answer.</p>
      <Dialog alert defaultOpen>
        <GlassDialogContent inline>
          <DialogTitle>Leave without saving?</DialogTitle>
          <GlassDialogFooter>
            <GlassDialogClose>Stay</GlassDialogClose>
            <GlassDialogClose tone="danger">Leave</GlassDialogClose>
          </GlassDialogFooter>
        </GlassDialogContent>
      </Dialog>
    </div>
  </>
)

function Drops() {
  // The buds start inside, and Share both lets them out and takes them back. It has to remain the
  // first button, because `play` clicks the first one that it finds.
  const [areOut, setOut] = useState(false)
  return (
    <>
      <div className="busy" />
      <GlassBuds areOut={areOut}>
        <GlassButton onClick={() => setOut(!areOut)}>Share</GlassButton>
        <GlassButton>Copy</GlassButton>
        <GlassButton>Send</GlassButton>
      </GlassBuds>
    </>
  )
}

/** A button with a drop of glass that shows what it does. */
function Recorder() {
  // One flag drives both the droplet and the label, so the button says "Stop" exactly while the
  // droplet is out.
  const [isOn, setOn] = useState(false)
  return (
    <>
      <div className="busy" />
      <GlassButton
        droplet={<Mic size={16} aria-hidden="true" />}
        isDropletOut={isOn}
        onClick={() => setOn(!isOn)}
      >
        {isOn ? 'Stop' : 'Record'}
      </GlassButton>
    </>
  )
}

/**
 * The second slider also takes its value from outside. Its handler does nothing, so it would stay
 * at 20 even without `disabled`.
 */
function RangeSliders() {
  const [volume, setVolume] = useState(40)
  return (
    <>
      <div className="busy" />
      <div className="form">
        <RangeSlider aria-label="Volume" style={{ width: 300 }} value={volume} onValueChange={setVolume} />
        <RangeSlider
          aria-label="Locked"
          style={{ width: 300 }}
          disabled
          value={20}
          onValueChange={() => {}}
        />
      </div>
    </>
  )
}

function News() {
  // The count is passed as `flash`, and each click hands over a new number: 1, then 2, then 3. A
  // boolean would have to be set back before it could change again.
  const [count, setCount] = useState(1)
  return (
    <>
      <div className="busy" />
      <GlassButton flash={count} onClick={() => setCount(count + 1)}>
        New results
      </GlassButton>
    </>
  )
}

/**
 * The three cases are the word hidden, shown, and shown with `keep`. They stand side by side so
 * that one picture compares them.
 */
const Reveals = () => (
  <div className="row">
    <GlassReveal word="Recording" shown={false}>
      <Mic size={16} aria-hidden="true" />
    </GlassReveal>
    <GlassReveal word="Recording" shown>
      <Mic size={16} aria-hidden="true" />
    </GlassReveal>
    <GlassReveal word="Recording" shown keep>
      <Mic size={16} aria-hidden="true" />
    </GlassReveal>
  </div>
)

/** A text in front of a blur that grows towards its middle. */
const Haze = () => (
  <>
    <div className="busy" />
    <div className="haze">
      {hazeLayers(12, { left: 0, right: 0 }).map(({ blur, mask }) => (
        <i key={blur} style={{ backdropFilter: blur, mask, maskComposite: 'intersect' }} />
      ))}
      <strong>Legible on anything</strong>
    </div>
  </>
)

function Chips() {
  // The desktop is painted once and the object stays the same between renders. Without the memo,
  // each render would paint a new canvas and hand every chip a new backdrop.
  const backdrop = useMemo(() => ({ image: paintDesktop(), x: 0, y: 0, ...SIZE }), [])
  // The box behind the chips shows the very canvas that their glass receives, so what is seen
  // through a chip can match what lies around it.
  const url = useMemo(() => backdrop.image.toDataURL(), [backdrop])
  return (
    <div className="desktop" style={{ ...SIZE, backgroundImage: `url(${url})` }}>
      {[
        'Show me how',
        'Open the report',
        'Which of them is cheaper?',
        'Remind me tomorrow',
        'Why?',
        'Send it',
      ].map((label) => (
        <BareButton key={label} className="chip" data-glass-host="">
          <GlassLayer isPressable backdropImage={backdrop} />
          {label}
        </BareButton>
      ))}
    </div>
  )
}

/**
 * Each row is a `div` with three children, so 250 rows make 1,000 elements. At 50 by 10 pixels,
 * five fit side by side in a width of 250, and the 50 lines fill the height of 500 exactly.
 */
const ROWS = 250

/** A page of 1,000 elements beside the picture that glass takes of it. */
const PagePicture = () => (
  <div className="row" aria-hidden="true">
    <div id="page" style={{ width: 250, height: 500, overflow: 'hidden', fontSize: 6 }}>
      {Array.from({ length: ROWS }, (_, i) => (
        <div
          // biome-ignore lint/suspicious/noArrayIndexKey: the rows never change
          key={i}
          style={{ float: 'left', width: 50, height: 10, background: `hsl(${i * 7} 60% 50% / 0.3)` }}
        >
          <b>{i}</b> <i style={{ borderRadius: 3, border: '1px solid' }}>row</i> <span>text</span>
        </div>
      ))}
    </div>
    <canvas id="picture" width="500" height="1000" style={{ width: 250, height: 500 }} />
  </div>
)

async function paintPicture() {
  const page = document.querySelector('#page')!
  const canvas = document.querySelector<HTMLCanvasElement>('#picture')!
  const ctx = canvas.getContext('2d')!
  // The canvas has 500 by 1000 pixels for a page of 250 by 500. Scales multiply, so this belongs
  // outside the measured rounds: a second call would draw at four times the size.
  ctx.scale(2, 2)
  // Draws the page 12 times, one round per frame, and returns the shortest time as text, since
  // data attributes hold strings. The shortest round is the one that other work on the machine
  // disturbed least.
  async function fastest(prepare: () => void) {
    const times: number[] = []
    while (times.length < 12) {
      // A canvas draws what it was told when the frame ends.
      await new Promise(requestAnimationFrame)
      // This runs before the clock starts, but a browser recalculates styles lazily. The work that
      // a changed class causes therefore falls into the measured part, when the layout is read.
      prepare()
      const start = performance.now()
      ctx.clearRect(0, 0, 250, 500)
      drawDom(ctx, page, { origin: page.getBoundingClientRect() })
      times.push(performance.now() - start)
    }
    return String(Math.min(...times))
  }
  // Toggling changes the class in every round, so no round can reuse the styles of the one before.
  // After 12 rounds, an even number, the page has its first look again.
  canvas.dataset.restyledMs = await fastest(() => page.classList.toggle('restyled'))
  // Here nothing changes between the rounds, so this is the time for a page whose styles are
  // settled. It waits for the first series, because both draw on the same canvas.
  canvas.dataset.fastestMs = await fastest(() => {})
}

/**
 * Samples whose panels or droplets open outside the flow name a height, since such parts do not
 * make the content any taller. Those without one, such as the reveals, are as tall as what they
 * contain.
 */
export const GLASS_SURFACES: Record<string, ControlSample> = {
  'control page picture': { content: <PagePicture />, play: paintPicture },
  'control glass card': { height: 320, content: <Card /> },
  'control glass popover': {
    height: 320,
    content: <Menu />,
    play: () => document.querySelector<HTMLElement>('[data-slot="popover-trigger"]')!.click(),
  },
  'control glass menu': {
    height: 280,
    content: <Menus />,
    // `Menus` serves two samples. Index 0 is the Sort button, whose panel opens as a menu, so
    // swapping the two popovers in the markup would swap the samples.
    play: () => document.querySelectorAll<HTMLElement>('[data-slot="popover-trigger"]')[0]!.click(),
  },
  'control glass list': {
    height: 280,
    content: <Menus />,
    // Index 1 is the Go to button, whose panel opens as a list.
    play: () => document.querySelectorAll<HTMLElement>('[data-slot="popover-trigger"]')[1]!.click(),
  },
  'control glass dialog': { height: 320, content: <Question /> },
  'control glass dialog in a pane': { height: 320, content: <InlineQuestion /> },
  'control glass buds': {
    height: 120,
    content: <Drops />,
    // The first button is Share, and a single click leaves the buds out. A second one would take
    // them back in.
    play: () => document.querySelector('button')!.click(),
  },
  'control glass droplet': {
    height: 110,
    content: <Recorder />,
    play: () => document.querySelector('button')!.click(),
  },
  'control glass flash': { height: 110, content: <News /> },
  'control range sliders': { height: 130, content: <RangeSliders /> },
  'control glass reveal': { content: <Reveals /> },
  'control glass haze': { height: 200, content: <Haze /> },
  'control input error': {
    content: (
      <form className="form">
        <Field>
          <FieldLabel>Name</FieldLabel>
          <Input required />
          <GlassInputError hideAfter={0}>Enter your name.</GlassInputError>
        </Field>
        <p>It appears in your invoices.</p>
      </form>
    ),
    // The name is required and empty, so the submit fails validation and brings up the error
    // without leaving the page.
    play: () => document.querySelector('form')!.requestSubmit(),
  },
  'control glass chips': { height: 300, content: <Chips /> },
}

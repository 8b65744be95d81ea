/*
 * Maps sample names to dialogs presented as sheets: from several sides, over a page that reacts to
 * them, and with further sheets nested inside. `Plan` hands the sheet a function that finds the
 * page behind it, and lets a sample override the sheet's settings. `Settings` nests one `Row`
 * dialog per page in its own content, and `openRow` finds such a row by its text and clicks it.
 */
import { ChevronRight } from 'lucide-react'
import { type ReactNode, useRef } from 'react'
import { Button } from '../../../../src/renderer/ui/kit/controls/button.tsx'
import { Field, FieldLabel } from '../../../../src/renderer/ui/kit/forms/field.tsx'
import { Input } from '../../../../src/renderer/ui/kit/forms/input.tsx'
import {
  Dialog,
  DialogClose,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogTitle,
  DialogTrigger,
} from '../../../../src/renderer/ui/kit/popups/dialog.tsx'
import type { SheetSettings } from '../../../../src/renderer/ui/kit/sheet/sheet-settings.ts'
import type { ControlSample } from './control-sample.ts'
import { FormDialog } from './form-dialog.tsx'

/**
 * The step texts double as keys, so they have to differ from each other.
 */
const Steps = () => (
  <ol style={{ margin: '12px 0 0', paddingLeft: 20, lineHeight: 2 }}>
    {['Ask for the dates', 'Compare the ferries', 'Hold two cabins', 'Write to Ada', 'Pay'].map((step) => (
      <li key={step}>{step}</li>
    ))}
  </ol>
)

/** A page that steps back while the sheet over it grows. */
function Plan(settings: SheetSettings) {
  const page = useRef<HTMLDivElement>(null)
  // A function rather than a list, because `page.current` is still null during the first render
  // and is filled only once the page is mounted. Without a page it gives an empty list, so there
  // is nothing to animate. The keyframes run from full size and opacity to 0.94 and 0.6.
  const outlets = () =>
    page.current
      ? [{ element: page.current, keyframes: { scale: ['1', '0.94'], opacity: ['1', '0.6'] } }]
      : []
  // `settings` is spread last, so a prop of `Plan` wins over the values written here. `<Plan
  // snapPoint="content" />` keeps both snap points and adds that setting, while `<Plan />` leaves
  // it out. `modalAbove` repeats the lower snap point, 120, so change the two together.
  return (
    <>
      <div ref={page} className="pane">
        <strong>Trip to Oslo</strong>
        <p>Friday to Monday, two people, by ferry from Kiel.</p>
        <Button>Change the dates</Button>
      </div>
      <Dialog presentation="sheet" defaultOpen>
        <DialogContent sheet={{ snapPoints: [120, 'content'], modalAbove: 120, outlets, ...settings }}>
          <DialogTitle>The plan</DialogTitle>
          <DialogDescription>Five steps, two of them done.</DialogDescription>
          <Steps />
        </DialogContent>
      </Dialog>
    </>
  )
}

/**
 * The trigger's text is exactly `name`, since the icon adds none. `openRow` compares the whole
 * text, so a badge or a hint in the button would keep it from finding the row.
 */
const Row = ({ name, children }: { name: string; children: ReactNode }) => (
  <Dialog presentation="sheet">
    <DialogTrigger tone="plain" className="page-row">
      {name}
      <ChevronRight size={14} aria-hidden="true" />
    </DialogTrigger>
    <DialogContent drillIn aria-label={name}>
      {children}
    </DialogContent>
  </Dialog>
)

/**
 * The rows sit inside the content of the outer dialog, which is what makes their sheets nested
 * ones.
 */
const Settings = () => (
  <Dialog presentation="sheet" defaultOpen>
    <DialogTrigger>Settings</DialogTrigger>
    <DialogContent>
      <DialogTitle style={{ marginBottom: 8 }}>Settings</DialogTitle>
      <Row name="Voice">Jarn speaks its answers when you ask by voice.</Row>
      <Row name="Name">
        <Field>
          <FieldLabel>What Jarn calls you</FieldLabel>
          <Input defaultValue="Ada" />
        </Field>
        <DialogFooter>
          <DialogClose tone="ink">Save</DialogClose>
        </DialogFooter>
      </Row>
      <Row name="Notices">A sound with each notice.</Row>
    </DialogContent>
  </Dialog>
)

/** Opens a row once the sheet has come in. */
async function openRow(name: string) {
  // Searches anew at each call, because the buttons appear only when the sheet is rendered.
  const row = () =>
    [...document.querySelectorAll('[data-sheet] button')].find((el) => el.textContent === name)
  // Looks once per frame: the promise hands its `resolve` to `requestAnimationFrame` as the
  // callback. `name` has to match a row, as nothing else ends the loop. The semicolon on the next
  // line keeps its bracket from being read as a call on this promise.
  while (!row()) await new Promise(requestAnimationFrame)
  ;(row() as HTMLElement).click()
}

export const SHEETS: Record<string, ControlSample> = {
  'control sheet': {
    height: 340,
    content: (
      <FormDialog
        presentation="sheet"
        trigger="Rename"
        title="Rename the task"
        description="The new name shows on all your devices."
        field={{ label: 'Name', value: 'Book the ferry' }}
        action="Rename"
      />
    ),
  },
  'control sheet from the right': {
    height: 340,
    content: (
      <Dialog presentation="sheet" defaultOpen>
        <DialogTrigger>Details</DialogTrigger>
        <DialogContent sheet={{ side: 'right' }}>
          <DialogTitle>Book the ferry</DialogTitle>
          <DialogDescription>Runs since ten past nine.</DialogDescription>
          <Steps />
        </DialogContent>
      </Dialog>
    ),
  },
  'control sheet from the top': {
    height: 240,
    content: (
      <Dialog presentation="sheet" defaultOpen>
        <DialogTrigger>Updates</DialogTrigger>
        <DialogContent sheet={{ side: 'top' }} style={{ textAlign: 'center' }}>
          <DialogTitle>Jarn has been updated</DialogTitle>
          <DialogDescription>It now finds the ferries of three more lines.</DialogDescription>
        </DialogContent>
      </Dialog>
    ),
  },
  'control sheet beside a usable page': { height: 380, content: <Plan /> },
  'control sheet over a page that steps back': { height: 380, content: <Plan snapPoint="content" /> },
  'control sheet with pages': { height: 300, content: <Settings /> },
  'control sheet with a page open': { height: 300, content: <Settings />, play: () => openRow('Name') },
}

/*
 * Shows the buttons in every tone, in both sizes, disabled, waiting and failed. The waiting and
 * failed looks exist only after a click, so `play` presses those buttons once the content is on
 * the page, and the two handlers below keep them in that state.
 */
import { Settings, Trash2 } from 'lucide-react'
import { Button, IconButton } from '../../../../src/renderer/ui/kit/controls/button.tsx'
import { Shortcut } from '../../../../src/renderer/ui/kit/controls/shortcut.tsx'
import type { ControlSample } from './control-sample.ts'

/**
 * `as const` keeps the four tones as literal types, so that `LABELS[tone]` type-checks. A new tone
 * needs a label too.
 */
const TONES = ['ink', 'quiet', 'plain', 'danger'] as const
const LABELS = { ink: 'Connect', quiet: 'Rename', plain: 'Cancel', danger: 'Disconnect' }

/**
 * The promise never settles, so a button that waits for its handler stays pending for as long as
 * the picture takes.
 */
const never = () => new Promise(() => {})
const fail = () => {
  throw new Error('This sample always fails')
}

export const BUTTONS: Record<string, ControlSample> = {
  'control button': {
    content: (
      <>
        {[false, true].map((small) => (
          <div className="row" key={String(small)}>
            {TONES.map((tone) => (
              <Button key={tone} tone={tone} small={small}>
                {LABELS[tone]}
              </Button>
            ))}
            <IconButton label="Settings" small={small}>
              <Settings size={14} aria-hidden="true" />
            </IconButton>
            <IconButton label="Delete" tone="danger" small={small}>
              <Trash2 size={14} aria-hidden="true" />
            </IconButton>
          </div>
        ))}
        <div className="row">
          {TONES.map((tone) => (
            <Button key={tone} tone={tone} disabled>
              {LABELS[tone]}
            </Button>
          ))}
        </div>
        <div className="row">
          {TONES.map((tone) => (
            <Button key={tone} tone={tone} className="pending" onClick={never}>
              {LABELS[tone]}
            </Button>
          ))}
        </div>
        <div className="row">
          <Button className="failing" onClick={fail}>
            {({ error }) => (error ? 'Not saved. Try again' : 'Save')}
          </Button>
          <Button>
            Search <Shortcut keys="mod+k" />
          </Button>
        </div>
      </>
    ),
    // The class names serve as markers here: four pending buttons and one failing button are
    // clicked, and the others stay untouched.
    play() {
      for (const button of document.querySelectorAll<HTMLElement>('.pending, .failing')) button.click()
    },
  },
}

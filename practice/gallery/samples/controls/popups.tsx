/*
 * Maps sample names to popovers, a tooltip and dialogs from the kit. The popovers and the dialogs
 * written out here start with `defaultOpen`, so they show their popup without a click. The tooltip
 * is not given such a prop, so its `play` fakes the hover that opens it. The form dialog gets its
 * texts as props and builds the rest in its own component.
 */
import { Trash2 } from 'lucide-react'
import { Button, IconButton } from '../../../../src/renderer/ui/kit/controls/button.tsx'
import { Shortcut } from '../../../../src/renderer/ui/kit/controls/shortcut.tsx'
import {
  Dialog,
  DialogBackdrop,
  DialogClose,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogTitle,
  DialogTrigger,
} from '../../../../src/renderer/ui/kit/popups/dialog.tsx'
import {
  Popover,
  PopoverArrow,
  PopoverClose,
  PopoverContent,
  PopoverDescription,
  PopoverTitle,
  PopoverTrigger,
} from '../../../../src/renderer/ui/kit/popups/popover.tsx'
import { Tooltip } from '../../../../src/renderer/ui/kit/popups/tooltip.tsx'
import type { ControlSample } from './control-sample.ts'
import { FormDialog } from './form-dialog.tsx'

/**
 * A popup without a title part gets its name from `aria-label`, as the popovers at the edge and to
 * the side do; keep one of the two when changing a sample. The popover at the edge is fixed 24 px
 * from the right and 16 px from the bottom, which leaves its popup hardly any room on those sides.
 * The keys `mod+k` are written once, on the trigger, and the `Shortcut` inside it takes no props.
 * Both buttons of the alert are plain `DialogClose` parts with no handler, so neither deletes a
 * thing.
 */
export const POPUPS: Record<string, ControlSample> = {
  'control popover': {
    height: 240,
    content: (
      <div className="row">
        <Button>Before</Button>
        <Popover defaultOpen>
          <PopoverTrigger>What Jarn sees</PopoverTrigger>
          <PopoverContent>
            <PopoverTitle>Only while you ask</PopoverTitle>
            <PopoverDescription>
              Jarn looks at the screen when you ask about it. Pictures with private windows are not stored.
            </PopoverDescription>
            <PopoverClose tone="ink" style={{ marginTop: 12 }}>
              Got it
            </PopoverClose>
            <PopoverArrow />
          </PopoverContent>
        </Popover>
        <Button>After</Button>
      </div>
    ),
  },
  'control popover at the edge': {
    height: 200,
    content: (
      <div style={{ position: 'fixed', right: 24, bottom: 16 }}>
        <Popover defaultOpen>
          <PopoverTrigger>Status</PopoverTrigger>
          <PopoverContent aria-label="Status">Everything is up to date.</PopoverContent>
        </Popover>
      </div>
    ),
  },
  'control popover to the side': {
    height: 200,
    content: (
      <div className="row" style={{ paddingTop: 80 }}>
        <Popover defaultOpen>
          <PopoverTrigger shortcut="mod+k">
            Find <Shortcut />
          </PopoverTrigger>
          <PopoverContent
            aria-label="Find"
            side="right"
            align="start"
            arrowPadding={8}
            style={{ transition: 'none' }}
          >
            The browser keeps this one in its place.
            <PopoverArrow />
          </PopoverContent>
        </Popover>
      </div>
    ),
  },
  'control tooltip': {
    height: 120,
    content: (
      <div className="row" style={{ paddingTop: 40 }}>
        <Tooltip text="Deletes the task for good" delay={0}>
          <IconButton label="Delete">
            <Trash2 size={14} aria-hidden="true" />
          </IconButton>
        </Tooltip>
      </div>
    ),
    // Needs the content to be in the document already: the lookup is not repeated, and a missing
    // trigger would throw at `dispatchEvent`.
    play() {
      // The type is set because a constructed pointer event has an empty `pointerType`, which a
      // handler that tells a mouse from a finger would not take for a mouse.
      const hover = new PointerEvent('pointerenter', { pointerType: 'mouse' })
      // The event is made without `bubbles`, so it has to be sent to the trigger itself and not to
      // a child or a parent. React derives its own `onPointerEnter` from other pointer events, so
      // this one reaches listeners that were added to the element natively. `querySelector` takes
      // the first trigger in the document.
      document.querySelector('[data-slot="tooltip-trigger"]')!.dispatchEvent(hover)
    },
  },
  'control dialog with a backdrop': {
    height: 240,
    content: (
      <Dialog defaultOpen>
        <DialogTrigger>Rename</DialogTrigger>
        <DialogBackdrop style={{ background: 'color-mix(in srgb, var(--accent) 35%, transparent)' }} />
        <DialogContent>
          <DialogTitle>Rename the task</DialogTitle>
          <DialogFooter>
            <DialogClose tone="ink">Done</DialogClose>
          </DialogFooter>
        </DialogContent>
      </Dialog>
    ),
  },
  'control dialog': {
    height: 340,
    content: (
      <FormDialog
        trigger="Add a server"
        title="Add a server"
        description="Jarn asks it which tools it offers."
        field={{ label: 'Address', value: 'https://tools.larkspur.example' }}
        action="Add"
      />
    ),
  },
  'control alert': {
    height: 240,
    content: (
      <Dialog alert defaultOpen>
        <DialogTrigger>Delete</DialogTrigger>
        <DialogContent>
          <DialogTitle>Delete 3 memories?</DialogTitle>
          <DialogDescription>You cannot bring them back.</DialogDescription>
          <DialogFooter>
            <DialogClose>Keep them</DialogClose>
            <DialogClose tone="danger">Delete</DialogClose>
          </DialogFooter>
        </DialogContent>
      </Dialog>
    ),
  },
}

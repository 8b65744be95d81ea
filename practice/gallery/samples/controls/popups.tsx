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
import {
  Popover,
  PopoverArrow,
  PopoverClose,
  PopoverContent,
  PopoverDescription,
  PopoverTitle,
  PopoverTrigger,
} from '../../../../src/renderer/ui/kit/popups/popover.tsx'
import type { ControlSample } from './control-sample.ts'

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
  'control dialog': {
    height: 340,
    content: (
      <Dialog defaultOpen>
        <DialogTrigger>Add a server</DialogTrigger>
        <DialogContent>
          <DialogTitle>Add a server</DialogTitle>
          <DialogDescription>Jarn asks it which tools it offers.</DialogDescription>
          <Field style={{ marginTop: 16 }}>
            <FieldLabel>Address</FieldLabel>
            <Input defaultValue="https://tools.larkspur.example" />
          </Field>
          <DialogFooter>
            <DialogClose tone="plain">Cancel</DialogClose>
            <DialogClose tone="ink">Add</DialogClose>
          </DialogFooter>
        </DialogContent>
      </Dialog>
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

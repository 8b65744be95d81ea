/*
 * Maps sample names to the switches and toasts of the glass look. Each switch row keeps its own
 * state and can be toggled, while the larger switch stays on because its handler does nothing. The
 * toasts pass through one toaster that the region in `content` and `play` share, so what `play`
 * raises shows up in that region.
 */
import { useState } from 'react'
import { Switch } from '../../../../src/renderer/ui/glass/controls/switch.tsx'
import { GlassToaster } from '../../../../src/renderer/ui/glass/surfaces/glass-toaster.tsx'
import { createToaster } from '../../../../src/renderer/ui/kit/toasts/toaster.ts'
import type { ControlSample } from './control-sample.ts'

function SwitchRow({
  label,
  on = false,
  disabled = false,
}: {
  label: string
  on?: boolean
  disabled?: boolean
}) {
  // `on` only seeds the state: a later change of the prop leaves the switch alone, and `setOn` is
  // what moves it.
  const [isOn, setOn] = useState(on)
  return (
    <div className="row">
      <span>{label}</span>
      <Switch size="sm" label={label} checked={isOn} disabled={disabled} onChange={setOn} />
    </div>
  )
}

const toaster = createToaster()

export const GLASS: Record<string, ControlSample> = {
  'control switches': {
    content: (
      <div className="form">
        <SwitchRow label="Knock to talk" on />
        <SwitchRow label="Use the mouse in web pages" />
        <SwitchRow label="Share recordings" on disabled />
        <Switch label="A larger one" checked onChange={() => {}} />
      </div>
    ),
  },
  'control glass toasts': {
    height: 320,
    content: (
      <>
        <div className="busy" />
        <GlassToaster toaster={toaster} expanded />
      </>
    ),
    play() {
      toaster.loading('Saving')
      toaster.error({
        title: 'The sharing setting was not saved',
        description: 'You are offline.',
        action: { label: 'Try again' },
      })
      toaster.success('Jarn listens for a knock')
    },
  },
}

/*
 * Shows tabs, radios, checkboxes, sliders and date fields in their different states. Controls that
 * take a `value` get a small component that holds it in React state, so that they still react when
 * someone tries them in the gallery. The others start from a `defaultValue` and keep their own
 * state. Only the date fields need a `play` step, because their error appears after a submit.
 */
import { CalendarDays, List } from 'lucide-react'
import { useState } from 'react'
import { GlassDateReel } from '../../../../src/renderer/ui/glass/controls/date-reel/glass-date-reel.tsx'
import { GlassTabs } from '../../../../src/renderer/ui/glass/controls/glass-tabs.tsx'
import { Checkbox } from '../../../../src/renderer/ui/kit/choices/checkbox.tsx'
import { Radio, RadioGroup } from '../../../../src/renderer/ui/kit/choices/radio-group.tsx'
import { Slider } from '../../../../src/renderer/ui/kit/choices/slider.tsx'
import { DateInput, TimeInput } from '../../../../src/renderer/ui/kit/dates/date-input.tsx'
import { Field, FieldError, FieldLabel } from '../../../../src/renderer/ui/kit/forms/field.tsx'
import type { ControlSample } from './control-sample.ts'

/**
 * `as const` turns the values into the union 'day' | 'week' | 'month', from which the state in
 * `Tabs` takes its type. A period that is added here is accepted there without another change.
 */
const PERIODS = [
  { value: 'day', label: 'Today' },
  { value: 'week', label: 'Last 7 days' },
  { value: 'month', label: 'Last 30 days' },
] as const
/**
 * These options have an icon and no text, so each carries an `aria-label` as its name.
 */
const VIEWS = [
  { value: 'list', icon: <List size={14} />, 'aria-label': 'List' },
  { value: 'days', icon: <CalendarDays size={14} />, 'aria-label': 'Calendar' },
] as const

function Tabs() {
  // The start value must be one of the options, and the type enforces that: 'week' selects "Last 7
  // days".
  const [period, setPeriod] = useState<(typeof PERIODS)[number]['value']>('week')
  const [view, setView] = useState<(typeof VIEWS)[number]['value']>('list')
  return (
    <div className="form">
      <GlassTabs aria-label="Period" options={PERIODS} value={period} onValueChange={setPeriod} />
      <GlassTabs aria-label="View" size="sm" options={VIEWS} value={view} onValueChange={setView} />
    </div>
  )
}

/**
 * The value is also the visible text, so the `defaultValue` of the group has to be spelled like
 * one of them, as "Medium" is. The style is a function because the radio passes in its state: a
 * checked one gets the stronger fill, and a disabled one drops to half opacity.
 */
const Size = ({ value, disabled }: { value: string; disabled?: boolean }) => (
  <Radio
    value={value}
    disabled={disabled}
    style={(state) => ({
      padding: '6px 12px',
      borderRadius: 8,
      background: state.checked ? 'var(--fill-strong)' : 'var(--fill)',
      opacity: state.disabled ? 0.5 : 1,
    })}
  >
    {value}
  </Radio>
)

function Sliders() {
  const [volume, setVolume] = useState(60)
  // Two numbers make two thumbs, here 9 and 17 on a scale up to 24, and `thumbLabels` names them
  // in the same order.
  const [hours, setHours] = useState<readonly number[]>([9, 17])
  return (
    <div style={{ width: 280 }}>
      <Slider aria-label="Volume" value={volume} onValueChange={setVolume} />
      <Slider
        aria-label="Working hours"
        thumbLabels={['From', 'To']}
        max={24}
        value={hours}
        onValueChange={setHours}
      />
      <Slider aria-label="Locked" disabled defaultValue={20} />
      <Slider aria-label="Measured" readOnly defaultValue={80} />
      <div style={{ display: 'flex', gap: 24, marginTop: 12 }}>
        <Slider aria-label="Bass" orientation="vertical" defaultValue={30} style={{ height: 90 }} />
        <Slider
          aria-label="Band"
          thumbLabels={['Lowest', 'Highest']}
          orientation="vertical"
          defaultValue={[20, 70]}
          style={{ height: 90 }}
        />
      </div>
    </div>
  )
}

/**
 * The first date reel starts at 09:32 with steps of five minutes, so its value lies between two
 * steps, 09:30 and 09:35. The reels and date fields name their locale, so that the pictures do not
 * follow the language of the machine. In the checkboxes, `label` is taken out first and the
 * remaining properties go to `Checkbox`.
 */
export const CHOICES: Record<string, ControlSample> = {
  'control tabs': { content: <Tabs /> },
  'control radios': {
    content: (
      <Field name="size">
        <FieldLabel>Size</FieldLabel>
        <RadioGroup defaultValue="Medium" style={{ display: 'flex', gap: 6 }}>
          <Size value="Small" />
          <Size value="Medium" />
          <Size value="Large" disabled />
        </RadioGroup>
      </Field>
    ),
  },
  'control checkboxes': {
    content: (
      <div className="form">
        {[
          { label: 'All of them', indeterminate: true },
          { label: 'The log', defaultChecked: true },
          { label: 'A picture of the screen' },
          { label: 'Locked', defaultChecked: true, disabled: true },
        ].map(({ label, ...props }) => (
          <label key={label} className="row">
            <Checkbox {...props} />
            {label}
          </label>
        ))}
      </div>
    ),
  },
  'control sliders': { content: <Sliders /> },
  'control date reels': {
    content: (
      <div className="form">
        <GlassDateReel
          aria-label="Begins"
          locale="en-US"
          intro={false}
          defaultValue="2026-12-05T09:32"
          minuteStep={5}
        />
        <GlassDateReel aria-label="Born" mode="date" locale="fa" intro={false} defaultValue="1990-01-31" />
        <GlassDateReel
          aria-label="Ends"
          mode="time"
          locale="de"
          intro={false}
          defaultValue="17:00"
          disabled
        />
      </div>
    ),
  },
  'control dates': {
    content: (
      <form className="form">
        <Field>
          <FieldLabel>On</FieldLabel>
          <DateInput locale="en-US" defaultValue="2026-12-05" />
        </Field>
        <Field>
          <FieldLabel>At</FieldLabel>
          <TimeInput locale="en-US" required />
          <FieldError>Enter a time.</FieldError>
        </Field>
        <DateInput
          aria-label="Begins"
          locale="de"
          granularity="minute"
          defaultValue="2026-12-05T09:30"
          disabled
        />
      </form>
    ),
    // `requestSubmit` validates the form as a click on a submit button would, whereas `submit`
    // skips validation. The required time is empty, so the submit stops there and the error can
    // show.
    play: () => document.querySelector('form')!.requestSubmit(),
  },
}

/*
 * Feeds loosely written mini apps to `sanitizeNotchEmbeds` and compares them with the exact
 * records it must give back. Field names, numbers and lists are first brought into shape by
 * `writtenEmbed`, then `notchEmbedSchema` checks them, so a row here usually covers both steps at
 * once. The main table also runs each cleaned record through again, which makes a stable result
 * part of the contract. Separate tests cover long lists, the limit on the number of apps, and the
 * order of the rules in `weatherIcon`.
 */
import { expect, test } from 'vitest'
import { sanitizeNotchEmbeds } from './sanitize.ts'
import { weatherIcon } from './weather-icon.ts'

// Each row holds a name, the raw app and its cleaned form. In the quiz that counts from 0, "Rome"
// has answer 0, so `first` becomes 0 and the answer turns into 0 + 1 - 0 = 1, while "Oslo" is
// found by its text and is 1 either way. In the parcel still to come, "be delivered" is removed
// before the stages are matched, so "Shipped" is the last one that fits and the stage is 2. A lone
// letter such as "A" is read as a hex digit, 10 - 9 = 1. The question without an answer gets NaN
// and is dropped.
test.each([
  [
    'an unsafe address and a percentage out of range',
    {
      kind: 'media',
      title: ' A\nsong ',
      url: 'javascript:alert(1)',
      imageUrl: 'http://a.test/x',
      progress: 140,
    },
    { kind: 'media', title: 'A song', progress: 100 },
  ],
  [
    'an unknown time zone',
    {
      kind: 'worldclock',
      cities: [
        { city: 'Olympus', timeZone: 'Mars/Olympus' },
        null,
        { city: 'Paris', timeZone: 'Europe/Paris' },
      ],
    },
    { kind: 'worldclock', cities: [{ city: 'Paris', timeZone: 'Europe/Paris' }] },
  ],
  ['missing fields that a mini app needs', { kind: 'timer' }, { kind: 'timer', seconds: 0, label: '' }],
  [
    'a list that is not a list',
    { kind: 'recipe', title: 'Soup', steps: 'boil' },
    { kind: 'recipe', title: 'Soup', ingredients: [], steps: [] },
  ],
  [
    'weather whose icon only its condition tells',
    {
      kind: 'weather',
      temperature: 9,
      condition: 'Light rain',
      forecast: [{ day: 'Mon', high: 8, condition: 'Fog' }],
    },
    {
      kind: 'weather',
      location: '',
      temp: '9',
      condition: 'Light rain',
      icon: 'rain',
      forecast: [{ label: 'Mon', temp: '8', icon: 'fog' }],
    },
  ],
  [
    'an hourly forecast',
    { kind: 'weather', temp: '9°', forecast: [{ time: '3 PM', temp: '14°' }] },
    {
      kind: 'weather',
      location: '',
      temp: '9°',
      condition: '',
      forecast: [{ label: '3 PM', temp: '14°' }],
    },
  ],
  [
    'a timer in minutes and seconds',
    { type: 'timer', minutes: 1, seconds: 30 },
    { kind: 'timer', seconds: 90, label: '' },
  ],
  [
    'the answers of a quiz as texts, letters and marks',
    {
      kind: 'quiz',
      questions: [
        { question: 'Melted rock?', options: ['Lava', 'Magma'], answer: 'Magma' },
        { question: 'What pushes it?', choices: ['Gas', 'Wind'], correctAnswer: 'A' },
        { question: 'How hot?', options: [{ label: '90°' }, { label: '900°', correct: true }] },
        { question: 'Is it a rock?', options: ['True', 'False'], answer: true },
        { question: 'Without an answer', options: ['Yes', 'No'] },
      ],
    },
    {
      kind: 'quiz',
      title: '',
      questions: [
        { question: 'Melted rock?', options: ['Lava', 'Magma'], answer: 2 },
        { question: 'What pushes it?', options: ['Gas', 'Wind'], answer: 1 },
        { question: 'How hot?', options: ['90°', '900°'], answer: 2 },
        { question: 'Is it a rock?', options: ['True', 'False'], answer: 1 },
      ],
    },
  ],
  [
    'a quiz that counts some of its answers from 0 and names others',
    {
      kind: 'quiz',
      title: 'Towns',
      questions: [
        { question: 'In Italy?', options: ['Rome', 'Paris'], answer: 0 },
        { question: 'In Norway?', options: ['Oslo', 'Bonn', 'Nice'], answer: 'Oslo' },
      ],
    },
    {
      kind: 'quiz',
      title: 'Towns',
      questions: [
        { question: 'In Italy?', options: ['Rome', 'Paris'], answer: 1 },
        { question: 'In Norway?', options: ['Oslo', 'Bonn', 'Nice'], answer: 1 },
      ],
    },
  ],
  [
    'instructions in place of steps',
    { kind: 'recipe', title: 'Tea', instructions: ['Boil', 'Pour'] },
    { kind: 'recipe', title: 'Tea', ingredients: [], steps: ['Boil', 'Pour'] },
  ],
  [
    'entries that are texts in place of records',
    { kind: 'checklist', title: 'Trip', items: ['Passport', { label: 'Charger', checked: true }] },
    { kind: 'checklist', title: 'Trip', items: [{ text: 'Passport' }, { text: 'Charger', done: true }] },
  ],
  [
    'entries that are records in place of texts',
    {
      kind: 'recipe',
      name: 'Soup',
      ingredients: [{ amount: '1 l', item: 'water' }],
      steps: [{ step: 1, text: 'Boil' }],
    },
    { kind: 'recipe', title: 'Soup', ingredients: ['1 l water'], steps: ['Boil'] },
  ],
  [
    "the names of another app's fields, and a fraction",
    { kind: 'flight', from: 'JFK', to: 'SFO', progress: 0.4 },
    {
      kind: 'flight',
      airline: '',
      flightNumber: '',
      status: '',
      fromCode: 'JFK',
      departTime: '',
      toCode: 'SFO',
      arriveTime: '',
      progress: 40,
    },
  ],
  [
    'a stage that only the status tells',
    { kind: 'package', carrier: 'UPS', status: 'Out for delivery today' },
    { kind: 'package', carrier: 'UPS', status: 'Out for delivery today', stage: 3 },
  ],
  [
    'a stage that is still to come',
    { kind: 'package', carrier: 'UPS', status: 'Shipped, will be delivered on Friday' },
    { kind: 'package', carrier: 'UPS', status: 'Shipped, will be delivered on Friday', stage: 2 },
  ],
  [
    'a small fraction',
    { kind: 'media', title: 'Song', progress: 0.006 },
    { kind: 'media', title: 'Song', progress: 1 },
  ],
  [
    'marked words and numbers in a recipe',
    { kind: 'recipe', title: 'Soup', ingredients: ['1 **ripe** melon'], steps: ['1. Peel it.'] },
    { kind: 'recipe', title: 'Soup', ingredients: ['1 ripe melon'], steps: ['Peel it.'] },
  ],
  [
    'a factor between temperatures, which would turn 20 °C into 36 °F',
    {
      kind: 'calculator',
      result: '68 °F',
      inputValue: 20,
      inputUnit: '°C',
      conversions: [{ label: 'Fahrenheit', factor: 1.8, unit: '°F' }],
    },
    { kind: 'calculator', result: '68 °F', inputValue: 20, inputUnit: '°C', conversions: [] },
  ],
  [
    'numbers that are not finite',
    { kind: 'metric', value: 7, series: [1, Number.NaN, '3', '', 'x', Number.POSITIVE_INFINITY] },
    { kind: 'metric', title: '', value: '7', series: [1, 3] },
  ],
  [
    'weather words',
    { kind: 'weather', temp: '9°', icon: 'Tornado', forecast: [{ label: 'Mon', temp: '8°', icon: 'Sleet' }] },
    {
      kind: 'weather',
      location: '',
      temp: '9°',
      condition: '',
      forecast: [{ label: 'Mon', temp: '8°', icon: 'snow' }],
    },
  ],
  [
    'a colour that is a style injection',
    { kind: 'calendar', events: [{ title: `${'x'.repeat(119)} y`, color: 'url(https://a.test)' }] },
    { kind: 'calendar', events: [{ title: `${'x'.repeat(119)}…`, time: '' }] },
  ],
])('cleans %s, and a second pass changes nothing', (_, raw, clean) => {
  // The strict comparison also fails on a key that is present but undefined, so refused values
  // such as the `javascript:` address must be gone from the record and not merely unset.
  expect(sanitizeNotchEmbeds([raw], 3)).toStrictEqual([clean])
  // Cleaned records must be valid input themselves. This catches a value that would be converted
  // twice: the progress 0.006 becomes 1, and that 1 must not be taken for a whole and become 100.
  expect(sanitizeNotchEmbeds([clean], 3)).toStrictEqual([clean])
})

// Both kinds share one input. Every row carries a `title` for events and a `text` for items, and
// the schema of the chosen kind ignores the keys it doesn't know.
test.each(['calendar', 'checklist'])('a long %s keeps its end', (kind) => {
  const rows = Array.from({ length: 40 }, (_, at) => ({ title: `Row ${at}`, text: `Row ${at}` }))
  const [embed] = sanitizeNotchEmbeds([{ kind, title: 'Week', events: rows, items: rows }], 3)
  // Rows count from 0, so "Row 39" is the fortieth and last. The test fails if `ITEMS_MAX`, the
  // limit of both lists, falls below 40.
  expect(JSON.stringify(embed)).toContain('Row 39')
})

test('dropped entries do not count against the limit', () => {
  const contacts = ['A', 'B', 'C'].map((name) => ({ kind: 'contact', name }))
  // The first three entries fail for different reasons: no record at all, an unknown kind, and a
  // contact without its required name. Cutting to the limit of 2 before checking would keep only
  // the first two of these and return an empty list, where A and B are expected.
  const raw = ['text', { kind: 'chart' }, { kind: 'contact' }, ...contacts]
  expect(sanitizeNotchEmbeds(raw, 2)).toEqual(contacts.slice(0, 2))
})

// These rows depend on the order of the rules and on the cut to 16 characters. "Partly sunny" fits
// both `sun` and `part`, and the sun rule comes first. "Thunderstorms with rain" loses its "rain"
// in the cut, so the earlier rain rule can't win and the storm rule decides. "Light rain and
// thunder" still has "rain" within the cut.
test.each([
  ['Partly sunny', 'sun'],
  ['partly', 'partly'],
  ['Thunderstorms with rain', 'storm'],
  ['Light rain and thunder', 'rain'],
  ['Overcast', 'cloud'],
])('the weather "%s" has the icon %s', (words, icon) => {
  expect(weatherIcon(words)).toBe(icon)
})

import type { WrittenVisual } from '../../../../src/shared/answers/visuals/schemas.ts'

const labelled = (...entries: string[]) =>
  entries.map((entry) => entry.split(': ')).map(([label = '', sub]) => ({ id: label, label, sub }))

/** One visual of each kind that the planner is taught, but for show programs. */
export const VISUALS: { [Kind in Exclude<WrittenVisual['kind'], 'show'>]: WrittenVisual & { kind: Kind } } = {
  table: {
    kind: 'table',
    title: 'Plans',
    columns: ['Plan', 'Support', 'Storage', 'Price'],
    rows: [
      ['Starter', 'Forum', '5 GB', '$0'],
      ['Team', 'Mail, next working day', '250 GB', '$18'],
      ['Business', 'Phone', '2,000 GB', '$240'],
    ],
  },
  flow: {
    kind: 'flow',
    title: 'From a commit to a release',
    nodes: labelled('Commit: to main', 'Unit tests: 2 min', 'Build: 5 min', 'Staging', 'Release: by hand'),
    edges: [
      { from: 'Commit', to: 'Unit tests', label: 'push' },
      { from: 'Commit', to: 'Build' },
      { from: 'Unit tests', to: 'Staging', label: 'green' },
      { from: 'Build', to: 'Staging' },
      { from: 'Staging', to: 'Release', label: 'approved' },
    ],
  },
  compare: {
    kind: 'compare',
    nodes: labelled(
      'Train: 2 h 50 min',
      'Plane: 55 min',
      'Centre to centre: No transfer at either end',
      'Eleven flights a day',
      'Free luggage',
    ),
  },
  timeline: {
    kind: 'timeline',
    title: 'The way to the Moon',
    events: [
      { time: 'May 1961', title: 'The goal is announced', detail: 'A landing before the decade is out' },
      { time: 'Dec 1968', title: 'First orbit of the Moon' },
      { time: 'Jul 1969', title: 'First landing', detail: 'In the Sea of Tranquility' },
    ],
  },
  spec: {
    kind: 'spec',
    title: 'The desk',
    rows: [
      { label: 'Height', value: '62 to 127 cm' },
      { label: 'Load', value: '120 kg' },
      { label: 'Warranty', value: '7 years' },
    ],
  },
  records: {
    kind: 'records',
    title: 'Open issues',
    items: [
      {
        title: 'Tax is added twice',
        meta: 'Checkout · Robin',
        pill: 'urgent',
        tone: 'danger',
        url: 'https://tracker.example/12',
        at: Date.now() - 3 * 3_600_000,
      },
      { title: 'Search ignores accents', pill: 'in review', tone: 'good', at: Date.now() - 20 * 86_400_000 },
    ],
    more: 4,
  },
  chart: {
    kind: 'chart',
    title: 'Spending in May',
    bars: [
      { label: 'Rent', value: 1150, sub: '$1,150' },
      { label: 'Groceries', value: 420, sub: '$420' },
      { label: 'Transport', value: 95, sub: '$95 a month, in fares' },
    ],
  },
  steps: {
    kind: 'steps',
    title: 'Pair the keyboard',
    items: labelled(
      'Hold the **power** button: Until the light blinks',
      'Open Bluetooth settings',
      'Connect',
    ),
  },
  hub: {
    kind: 'hub',
    nodes: labelled('API', 'Web shop', 'Database', 'Billing'),
    edges: ['Web shop', 'Database', 'Billing'].map((to) => ({ from: 'API', to })),
  },
  layers: {
    kind: 'layers',
    title: 'The network stack',
    items: labelled('Application: HTTP, DNS', 'Transport: TCP, UDP', 'Internet: IP', 'Link: Ethernet, Wi-Fi'),
  },
  outline: {
    kind: 'outline',
    title: 'The report',
    items: [
      { label: 'Findings' },
      { label: 'Sales', depth: 1, sub: 'Two pages' },
      { label: 'By region', depth: 2 },
      { label: 'Next steps' },
    ],
  },
  chips: { kind: 'chips', title: 'Included', items: labelled('Database', 'Auth', 'File storage', 'Backups') },
  frame: {
    kind: 'frame',
    title: 'The editor',
    items: [
      { label: 'Toolbar', area: 'top' },
      { label: 'Layers', area: 'left' },
      { label: 'Canvas', sub: 'Your design', area: 'main' },
      { label: 'Properties', area: 'right' },
    ],
  },
  sources: {
    kind: 'sources',
    title: 'Sources',
    items: [
      { domain: 'www.tides.example', title: 'Why there are two tides a day' },
      { domain: 'moon.example', title: 'The pull of the Moon' },
    ],
  },
  math: {
    kind: 'math',
    title: 'Quadratic formula',
    expr: 'x = (-b ± √(b² - 4ac)) / 2a',
    latex: String.raw`x = \frac{-b \pm \sqrt{b^2 - 4ac}}{2a}`,
  },
  code: {
    kind: 'code',
    language: 'bash',
    code: `# Build, and keep the log\nCI=1 npm run build --silent > out.log 2>&1\n$ echo 'done'`,
  },
  diff: {
    kind: 'diff',
    filename: 'src/cart/totals.ts',
    lines: [
      { type: 'ctx', text: 'const net = price - coupon' },
      { type: 'del', text: 'return withTax(withTax(net))' },
      { type: 'add', text: 'return withTax(net)' },
    ],
  },
  snippet: { kind: 'snippet', lines: [{ text: 'Add a test for coupons.', note: 'Name the file' }] },
}

/** What a careless or hostile model might write. None of it may break the card or run. */
export const MALFORMED_VISUALS: object[] = [
  { kind: 'table', columns: 'a', rows: [null, { cells: 1 }, [{}, '<img src=x onerror=alert(1)>', 7]] },
  { kind: 'records', items: [7, { title: 'x'.repeat(130), url: 'javascript:alert(1)', at: 1e20, pill: {} }] },
  { kind: 'chart', title: 'Nothing to draw', bars: 'none' },
  { kind: 'math', expr: 'a + b', latex: String.raw`\def\x{\x\x}\x` },
  { kind: 'show', title: 'Nothing to draw', ui: 'root = Stack([' },
  {
    kind: 'flow',
    nodes: labelled('Plan', 'Design', 'Develop', 'Test', 'Release', 'Observe'),
    edges: ['Plan', 'Design', 'Develop', 'Test', 'Release', 'Observe'].map((from, at, all) => ({
      from,
      to: all[(at + 1) % all.length],
      label: at === 5 && 'next round',
    })),
  },
]

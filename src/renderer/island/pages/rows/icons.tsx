/*
 * Turns the short names that rows and menus pass as strings into Lucide icons of a fixed size. A
 * name is looked up in one table, and the result is drawn either bare, as in a menu, or inside the
 * tinted tile of a row. The icons are hidden from assistive technology, so the row or control
 * around them has to carry the words.
 */
import {
  Accessibility,
  AppWindow,
  AudioLines,
  Bell,
  BookOpen,
  Brain,
  Bug,
  CalendarClock,
  ChartColumn,
  ChevronDown,
  ChevronRight,
  ChevronsUpDown,
  ChevronUp,
  Ear,
  Ellipsis,
  Eye,
  Folder,
  FolderLock,
  Headphones,
  Keyboard,
  Lightbulb,
  LogIn,
  type LucideIcon,
  Mic,
  Monitor,
  Moon,
  MousePointer2,
  Pencil,
  Play,
  RefreshCw,
  Smartphone,
  Sparkles,
  SunMoon,
  Timer,
  Trash2,
  Vibrate,
  Volume2,
  Workflow,
} from 'lucide-react'
import styles from './rows.module.css'

/**
 * `satisfies` checks that each entry is a Lucide component and still keeps the literal keys. A
 * plain `Record<string, LucideIcon>` annotation would widen the name type below to `string`, and a
 * misspelt name would compile.
 */
const GLYPHS = {
  accessibility: Accessibility,
  bell: Bell,
  book: BookOpen,
  brain: Brain,
  browser: AppWindow,
  bug: Bug,
  calendar: CalendarClock,
  chart: ChartColumn,
  'chevron-down': ChevronDown,
  'chevron-up': ChevronUp,
  'chevrons-up-down': ChevronsUpDown,
  ear: Ear,
  ellipsis: Ellipsis,
  eye: Eye,
  folder: Folder,
  'folder-lock': FolderLock,
  headphones: Headphones,
  keyboard: Keyboard,
  lightbulb: Lightbulb,
  login: LogIn,
  mic: Mic,
  monitor: Monitor,
  moon: Moon,
  pencil: Pencil,
  play: Play,
  pointer: MousePointer2,
  refresh: RefreshCw,
  smartphone: Smartphone,
  sparkles: Sparkles,
  speaker: Volume2,
  theme: SunMoon,
  timer: Timer,
  trash: Trash2,
  vibrate: Vibrate,
  voice: AudioLines,
  workflow: Workflow,
} satisfies Record<string, LucideIcon>

/**
 * Follows the table, so a name removed there stops compiling wherever it is still used.
 */
export type SettingsIconName = keyof typeof GLYPHS
export type SettingsTint = 'blue' | 'green' | 'orange' | 'pink' | 'purple' | 'red' | 'gray' | 'teal'

export function SettingsGlyph({ name, className }: { name: SettingsIconName; className?: string }) {
  const Glyph = GLYPHS[name]
  return <Glyph size={14} className={className} aria-hidden="true" />
}

/** The tile at the start of a row. */
export const SettingsIcon = ({ name, tint }: { name: SettingsIconName; tint: SettingsTint }) => (
  <span className={styles.icon} data-tint={tint} aria-hidden="true">
    <SettingsGlyph name={name} />
  </span>
)

/**
 * Stands outside the table, so it cannot be asked for by name, and is drawn at 12 pixels against
 * the 14 of the glyphs.
 */
export const ChevronRightIcon = () => <ChevronRight size={12} aria-hidden="true" />

/*
 * Supplies the stroked icons in two ways: `Icon` is a bare `svg` for hand-drawn shapes, and
 * `lineIcon` wraps a Lucide component. Both are hidden from screen readers by default and spread
 * the caller's properties last.
 */
import {
  ArrowUp,
  ArrowUpRight,
  BookOpen,
  Brain,
  Check,
  CircleAlert,
  CircleUser,
  CloudOff,
  Copy,
  FolderSearch,
  Globe,
  History,
  KeyRound,
  LayoutGrid,
  type LucideIcon,
  Map as MapGlyph,
  Mic,
  MicOff,
  Minus,
  Paperclip,
  Pencil,
  Plug,
  RefreshCw,
  ScreenShare,
  Sparkles,
  Sun,
  Trash2,
} from 'lucide-react'
import type { SVGProps } from 'react'

/**
 * Leaving out `ref` lets the same properties be spread on a plain `svg` and on a Lucide component.
 */
export type IconProps = Omit<SVGProps<SVGSVGElement>, 'ref'>

/** The base of every line icon. The caller's properties override the defaults. */
export function Icon(props: IconProps) {
  // The spread must stay last. Even an explicit `undefined` replaces a default, so
  // `width={undefined}` removes the 14.
  return (
    <svg
      viewBox="0 0 24 24"
      width="14"
      height="14"
      fill="none"
      stroke="currentColor"
      strokeWidth="2"
      strokeLinecap="round"
      strokeLinejoin="round"
      aria-hidden="true"
      {...props}
    />
  )
}

/** Gives a Lucide glyph the defaults of `Icon`. */
export const lineIcon =
  (Glyph: LucideIcon, size = 14) =>
  (props: IconProps) => <Glyph size={size} aria-hidden="true" {...props} />

/**
 * Call `lineIcon` at module level, as here. Each call makes a new component type, and one made
 * during a render would be remounted by the next.
 */
export const ArrowUpIcon = lineIcon(ArrowUp)
export const ArrowUpRightIcon = lineIcon(ArrowUpRight, 12)
export const BookOpenIcon = lineIcon(BookOpen)
export const BrainIcon = lineIcon(Brain)
export const CheckIcon = lineIcon(Check, 11)
export const CircleAlertIcon = lineIcon(CircleAlert)
export const CircleUserIcon = lineIcon(CircleUser)
export const CloudOffIcon = lineIcon(CloudOff)
export const CopyIcon = lineIcon(Copy)
export const FolderSearchIcon = lineIcon(FolderSearch)
export const GlobeIcon = lineIcon(Globe)
export const HistoryIcon = lineIcon(History)
export const KeyRoundIcon = lineIcon(KeyRound)
export const LayoutGridIcon = lineIcon(LayoutGrid)
/**
 * Imported under another name because Lucide's `Map` would hide the built-in one in this module.
 */
export const MapIcon = lineIcon(MapGlyph)
export const MicIcon = lineIcon(Mic, 12)
export const MicOffIcon = lineIcon(MicOff, 12)
export const MinusIcon = lineIcon(Minus, 11)
export const PaperclipIcon = lineIcon(Paperclip, 13)
export const PencilIcon = lineIcon(Pencil)
export const PlugIcon = lineIcon(Plug)
export const RefreshCwIcon = lineIcon(RefreshCw)
export const ScreenShareIcon = lineIcon(ScreenShare, 12)
export const SparklesIcon = lineIcon(Sparkles)
export const SunIcon = lineIcon(Sun)
export const TrashIcon = lineIcon(Trash2)

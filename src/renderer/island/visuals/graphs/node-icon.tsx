/*
 * Picks a small icon for a node from a fixed table, first by exact icon name and then by words
 * found in the label. The table's order settles labels that match several patterns.
 */
import {
  Cloud,
  CreditCard,
  Database,
  FileText,
  Globe,
  Lock,
  type LucideIcon,
  Mail,
  Server,
  Smartphone,
  User,
} from 'lucide-react'

/**
 * Earlier rows win: "web server" gets the server glyph, since that row stands before the web one.
 */
const PICTOGRAMS: [name: string, words: RegExp, Glyph: LucideIcon][] = [
  ['database', /\b(?:database|db|sql|postgres|storage|cache)\b/i, Database],
  ['server', /\b(?:server|api|backend|worker)s?\b/i, Server],
  ['user', /\b(?:user|customer|people|team|you)s?\b/i, User],
  ['web', /\b(?:web|browser|site|website|internet)\b/i, Globe],
  ['phone', /\b(?:phone|mobile|ios|android)\b/i, Smartphone],
  ['lock', /\b(?:auth|login|security|password)\b/i, Lock],
  ['mail', /\b(?:e?mail|inbox|message)s?\b/i, Mail],
  ['payment', /\b(?:payment|billing|checkout)s?\b/i, CreditCard],
  ['cloud', /\b(?:cloud|cdn|hosting)\b/i, Cloud],
  ['file', /\b(?:file|document|report)s?\b/i, FileText],
]

/** A pictogram for a diagram's node: by its icon name, else by its label, else none. */
export function NodeIcon({
  icon,
  label,
  size,
  className,
}: {
  icon?: string
  label: string
  size: number
  className?: string
}) {
  // An icon name that isn't in the table is no error; the label then decides. With no match either
  // way, Glyph is undefined and nothing is drawn.
  const Glyph = (PICTOGRAMS.find(([name]) => name === icon) ??
    PICTOGRAMS.find(([, words]) => words.test(label)))?.[2]
  return Glyph && <Glyph size={size} className={className} aria-hidden="true" />
}

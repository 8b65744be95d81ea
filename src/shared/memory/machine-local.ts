import type { MemoryItem } from './item.ts'

const LOCAL_RE =
  /(?:^|[\s("'])(?:~\/|\/(?:Users|home|Volumes|Applications|opt|usr)\/|[a-z]:[\\/])|\b(?:localhost|127\.0\.0\.1|installed|this (?:mac|pc|computer|machine|laptop))\b/i

/** Whether the item holds only on one machine: a reading of it, or a statement about its paths or programs. */
export const isMachineLocalFact = ({ source, text }: Pick<MemoryItem, 'source' | 'text'>): boolean =>
  source === 'observation' || LOCAL_RE.test(text)

/** When this install's id is unknown, every machine-local fact that names an install counts as foreign. */
export const isForeignMachineFact = (item: MemoryItem, deviceId: string | null | undefined): boolean =>
  Boolean(item.deviceId) && item.deviceId !== deviceId && isMachineLocalFact(item)

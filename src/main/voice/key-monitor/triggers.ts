/*
 * Chooses the push-to-talk trigger that suits the system and, on macOS, the attached keyboards.
 * The ioreg listing is parsed into keyboards, and one external keyboard that is not Apple's is
 * enough to change the default. A stored trigger is checked against the system and replaced if it
 * does not belong there.
 */
import type { OperatingSystem, SystemName } from '../../../platform/operating-system.ts'
import { type PttTrigger, WIN_PTT_TRIGGERS } from '../../../shared/voice/ptt-trigger.ts'

/** Over USB and over Bluetooth. */
const APPLE_VENDOR_IDS = [0x05ac, 0x004c]
const HID_USAGE_KEYBOARD = '6'
const LISTING_TIMEOUT_MS = 3000

interface Keyboard {
  vendorId: number
  product: string
  builtIn: boolean
}

export function parseIoregKeyboards(listing: string): Keyboard[] {
  return listing.split(/^\+-o /m).flatMap((block) => {
    const vendorId = /"VendorID" = (\d+)/.exec(block)?.[1]
    // A device that states no usage is taken for a keyboard; one that states another usage is
    // dropped below.
    const usage = /"PrimaryUsage" = (\d+)/.exec(block)?.[1] ?? HID_USAGE_KEYBOARD
    // The id is still text here, so a vendor id of "0" passes and only a missing one is refused.
    if (!vendorId || usage !== HID_USAGE_KEYBOARD) return []
    const product = /"Product" = "([^"]*)"/.exec(block)?.[1] ?? ''
    return { vendorId: Number(vendorId), product, builtIn: /"Built-In" = Yes/i.test(block) }
  })
}

/** Null when the keyboards can't be read. */
export async function readKeyboards(os: Pick<OperatingSystem, 'name' | 'run'>): Promise<Keyboard[] | null> {
  if (os.name !== 'darwin') return []
  return os
    .run('/usr/sbin/ioreg', ['-r', '-c', 'IOHIDDevice', '-d', '1'], { timeoutMs: LISTING_TIMEOUT_MS })
    .then(
      ({ code, stdout }) => (code === 0 ? parseIoregKeyboards(stdout) : null),
      () => null,
    )
}

export function defaultPttTriggerFor(keyboards: Keyboard[], system: SystemName): PttTrigger {
  if (system === 'win32') return 'rctrl'
  const lacksFn = ({ builtIn, vendorId, product }: Keyboard) =>
    !builtIn && !APPLE_VENDOR_IDS.includes(vendorId) && !/apple/i.test(product)
  return keyboards.some(lacksFn) ? 'both' : 'fn-control'
}

/** Replaces a missing trigger, or one of the other system, with this system's default. */
export function pttTriggerForPlatform(trigger: PttTrigger | undefined, system: SystemName): PttTrigger {
  // Both sides must agree: "both" on win32 compares false with true and is replaced. A missing
  // trigger on macOS compares equal, which is why the next line tests it too.
  const fits = WIN_PTT_TRIGGERS.some((each) => each === trigger) === (system === 'win32')
  return trigger && fits ? trigger : defaultPttTriggerFor([], system)
}

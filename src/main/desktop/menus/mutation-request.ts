import { z } from 'zod'
import { comboParts, MODIFIER_ALIASES, normalizeCombo } from '../../../shared/desktop/keys.ts'

const ACTIONS = ['insert-text', 'set-value', 'keys'] as const
const TEXT_MAX_BYTES = 64_000
const KEYS_MAX = 32
const KEY_MAX = 40

const count = z.int().positive()
const MutationRequest = z
  .object({
    pid: count,
    windowId: count,
    /** The inspection whose rows `target` indexes. */
    sequence: count,
    target: z.int().min(0),
    action: z.enum(ACTIONS),
    text: z
      .string()
      .refine((text) => Buffer.byteLength(text) <= TEXT_MAX_BYTES)
      .optional(),
    keys: z.array(z.string().max(KEY_MAX)).max(KEYS_MAX).optional(),
  })
  .refine(({ action, text, keys }) => text || (action === 'keys' && keys?.length))
  // Only "keys" has its chords checked before they are pressed.
  .transform(({ keys, ...request }) => (request.action === 'keys' && keys ? { ...request, keys } : request))

/** One change in one window. */
export type MutationRequest = z.output<typeof MutationRequest> & { keys?: string[] }

export const validateMutationRequest = (input: unknown): MutationRequest | null =>
  MutationRequest.safeParse(input).data ?? null

/** The chords of a request: one of its keys each, or all of them together. */
export const chordsOf = ({ keys = [] }: MutationRequest): string[] =>
  keys.length > 1 ? [...keys, keys.join('+')] : keys

export const isSaveChord = (request: MutationRequest): boolean =>
  chordsOf(request).some((chord) => normalizeCombo(chord)?.signature === 'cmd+s')

export const hasCommand = ({ keys = [] }: MutationRequest): boolean =>
  keys.some((key) => comboParts(key).some((part) => MODIFIER_ALIASES.get(part) === 'cmd'))

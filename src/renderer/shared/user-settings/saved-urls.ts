/*
 * Reads and saves the user's named addresses through the shared memory, with one remembered slot
 * behind the read, the peek and the save. The schema drops a broken item alone, so one bad address
 * doesn't cost the rest of the reply.
 */
import type { NewAddress, SavedUrls } from '../../../shared/backend/protocol/user-choices.ts'
import { validItems } from '../../../shared/util/valid-items.ts'
import { z } from '../backend/schema.ts'
import type { VibeMemory } from './vibe-memory.ts'

const text = z.string().min(1)
const SavedUrlsReply = z.object({
  urls: validItems(z.object({ label: text, url: text, project: z.string().catch('') })),
  projects: validItems(
    z.object({
      name: text,
      urls: validItems(
        z
          .object({ label: text.optional().catch(undefined), url: text })
          .transform(({ label, url }) => ({ label: label ?? url, url })),
      ),
    }),
  ),
})

/** The addresses that the user saved under a name. */
export function createSavedUrls(memory: VibeMemory) {
  const saved = memory.remember<SavedUrls>()
  return {
    async fetchUserSavedUrls(): Promise<SavedUrls> {
      const read = await memory.read(saved, { route: '/urls' }, (body) => SavedUrlsReply.safeParse(body).data)
      // A failed first read looks like an empty list here; peekUserSavedUrls returns undefined in
      // that case.
      return read ?? { urls: [], projects: [] }
    },
    peekUserSavedUrls: (): SavedUrls | undefined => saved.last?.value,

    async saveUserUrlForTests(label: string, url: string, project = ''): Promise<boolean> {
      const address: NewAddress = {
        label: label.trim(),
        url: url.trim(),
        project: project.trim() || undefined,
      }
      if (!address.label || !address.url) return false
      // Object() turns a missing reply into an empty object, so anything but an explicit ok of
      // true counts as not saved.
      return Object(await memory.change(saved, { route: '/save_url', body: address })).ok === true
    },
  }
}

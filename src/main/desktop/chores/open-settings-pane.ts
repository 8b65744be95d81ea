/*
 * Opens a page of the system settings and reports failures as values. The pane must be known and
 * have an address on this platform before the opener is called.
 */
import type { SystemName } from '../../../platform/operating-system.ts'
import { isSettingsPane, settingsPaneUri } from '../../../shared/desktop/settings-panes.ts'
import { messageOf } from '../../../shared/util/message-of.ts'

export async function openSettingsPane(
  pane: string,
  { platform, openExternal }: { platform: SystemName; openExternal(uri: string): Promise<void> },
): Promise<{ ok: boolean; uri?: string; error?: string }> {
  if (!isSettingsPane(pane)) return { ok: false, error: 'unknown-pane' }
  const uri = settingsPaneUri(pane, platform)
  if (!uri) return { ok: false, error: 'unsupported-platform' }
  try {
    await openExternal(uri)
    return { ok: true, uri }
  } catch (error) {
    // The address is kept here, so a failed opening differs from a pane that has none.
    return { ok: false, uri, error: messageOf(error) }
  }
}

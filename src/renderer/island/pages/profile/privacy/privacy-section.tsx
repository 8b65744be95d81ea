import type { UserSettings } from '../../../../shared/user-settings/user-settings.ts'
import { ProfileSection } from '../../rows/section.tsx'
import { useAccountGates } from './account-gates.ts'
import { BlockedFoldersRow } from './blocked-folders-row.tsx'
import { BrowserPageRow } from './browser-page-row.tsx'
import { PermissionRows } from './permission-rows.tsx'

export function PrivacySection({ settings }: { settings: UserSettings | null }) {
  useAccountGates(settings)
  return (
    <ProfileSection title="Permissions">
      <PermissionRows />
      <BrowserPageRow />
      <BlockedFoldersRow />
    </ProfileSection>
  )
}

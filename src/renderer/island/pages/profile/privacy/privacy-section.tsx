/*
 * Puts the system permissions first in one section, followed by the rows for web pages, sharing
 * and blocked folders, and passes them nothing.
 */
import { ProfileSection } from '../../rows/section.tsx'
import { AtlasSharingRow } from './atlas-sharing-row.tsx'
import { BlockedFoldersRow } from './blocked-folders-row.tsx'
import { BrowserPageRow } from './browser-page-row.tsx'
import { PermissionRows } from './permission-rows.tsx'

export const PrivacySection = () => (
  <ProfileSection title="Permissions">
    <PermissionRows />
    <BrowserPageRow />
    <AtlasSharingRow />
    <BlockedFoldersRow />
  </ProfileSection>
)

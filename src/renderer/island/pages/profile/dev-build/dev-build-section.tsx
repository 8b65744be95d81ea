/*
 * Adds a section of settings that appears only in a development build. Pairing a phone is offered
 * in each such build, while the switch for the DEV badge also needs a test backend. Without a
 * development build, nothing renders, not even the heading.
 */
import { ProfileSection } from '../../rows/section.tsx'
import { SwitchRow } from '../../rows/switch-row.tsx'
import { useDevBadge, useDevBuild } from './dev-build.ts'
import { PhoneRow } from './phone-row.tsx'

function DevBadgeRow() {
  const { isShown, isSaving, change } = useDevBadge()
  return (
    <SwitchRow
      icon="bug"
      tint="gray"
      title="DEV badge"
      about="Show the DEV chip on the notch. Turn off for clean demos and recordings."
      checked={isShown}
      disabled={isSaving}
      onChange={change}
    />
  )
}

/** What only a development build offers. */
export function DevBuildSection() {
  const { isDevBuild, isTestBackend } = useDevBuild()
  if (!isDevBuild) return null
  return (
    <ProfileSection title="Development build">
      <PhoneRow />
      {isTestBackend && <DevBadgeRow />}
    </ProfileSection>
  )
}

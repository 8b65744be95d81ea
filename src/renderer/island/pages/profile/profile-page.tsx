import { type ComponentType, useState } from 'react'
import { Button } from '../../../ui/kit/controls/button.tsx'
import type { PanelPageProps } from '../../panel/dashboard-pages.tsx'
import { usePageData } from '../page-data.ts'
import { SettingsRow } from '../rows/row.tsx'
import { ProfileSection } from '../rows/section.tsx'
import { useFetched } from '../rows/use-fetched.ts'
import { AccountCard } from './account-card.tsx'
import { AppearanceSection } from './appearance-section.tsx'
import { CharacterSection } from './character/character-section.tsx'
import { CharacterKeysRow, LoginItemRow } from './general-rows.tsx'
import { NoticeRows } from './notice-rows.tsx'
import { GateRows } from './privacy/gate-rows.tsx'
import { MemoryRows } from './privacy/memory-rows.tsx'
import { PrivacySection } from './privacy/privacy-section.tsx'
import { StandingRows } from './privacy/standing-rows.tsx'
import styles from './profile.module.css'
import { ReportProblemPage } from './report/report-page.tsx'
import { RulesMemorySection } from './rules/rules-section.tsx'
import { BluetoothMicRow, KnockRow, TalkKeysRow } from './talk-rows.tsx'
import { VoiceSection } from './voice-section.tsx'

/** The pages that open in place of the settings. */
const SUB_PAGES: Record<string, ComponentType<{ onBack(): void }>> = { report: ReportProblemPage }

function VersionLine() {
  const { value: version } = useFetched(async () => (await window.jarn.getConfig()).version, '')
  return version && <p className={styles.version}>Jarn {version}</p>
}

interface SettingsProps extends PanelPageProps {
  /** The page that was open before. Its button gets the focus back. */
  cameFrom: string
  onOpen(page: string): void
}

function Settings({ settings, save, cameFrom, onOpen }: SettingsProps) {
  const { memory } = usePageData()
  const [memoryEnabled, setMemoryEnabled] = useState(memory.memoryEnabled)
  return (
    <div className={styles.page}>
      <AccountCard />
      <ProfileSection title="Character">
        <CharacterSection settings={settings} save={save} />
      </ProfileSection>
      <ProfileSection title="Voice">
        <VoiceSection settings={settings} save={save} />
        <TalkKeysRow />
        <KnockRow />
        <BluetoothMicRow />
      </ProfileSection>
      <RulesMemorySection enabled={memoryEnabled} />
      <ProfileSection title="What Jarn sees and keeps">
        <GateRows />
        <StandingRows />
        <MemoryRows enabled={memoryEnabled} onEnabled={setMemoryEnabled} />
      </ProfileSection>
      <PrivacySection settings={settings} />
      <ProfileSection title="Notices">
        <NoticeRows />
      </ProfileSection>
      <ProfileSection title="General">
        <AppearanceSection />
        <LoginItemRow />
        <CharacterKeysRow />
        <SettingsRow
          icon="bug"
          tint="orange"
          title="Report a problem"
          about="You choose what Jarn sends."
          control={
            <Button
              small
              data-page="report"
              autoFocus={cameFrom === 'report'}
              onClick={() => onOpen('report')}
            >
              Write report
            </Button>
          }
        />
      </ProfileSection>
      <VersionLine />
    </div>
  )
}

export function ProfilePage(props: PanelPageProps) {
  const [{ open, cameFrom }, setOpen] = useState({ open: '', cameFrom: '' })
  const SubPage = SUB_PAGES[open]
  if (SubPage) return <SubPage onBack={() => setOpen({ open: '', cameFrom: open })} />
  return <Settings {...props} cameFrom={cameFrom} onOpen={(page) => setOpen({ open: page, cameFrom: '' })} />
}

/*
 * Puts the settings page together from its sections, and shows a sub page in its place when one is
 * open. ProfilePage holds which sub page is open and which one was left last: a row made from
 * SUB_PAGES sets the first, and going back moves it to the second. Settings is unmounted
 * meanwhile, so on its return it has to be told which button gets the focus. It also holds whether
 * memory is on, because the rules section and the memory rows both depend on that.
 */
import { type ComponentType, useState } from 'react'
import { Button } from '../../../ui/kit/controls/button.tsx'
import type { PanelPageProps } from '../../panel/dashboard-pages.tsx'
import { ExamplesPage } from '../examples/examples-page.tsx'
import { usePageData } from '../page-data.ts'
import { type RowText, SettingsRow } from '../rows/row.tsx'
import { ProfileSection } from '../rows/section.tsx'
import { useFetched } from '../rows/use-fetched.ts'
import { UsagePage } from '../usage/usage-page.tsx'
import { AccountCard } from './account-card.tsx'
import { AppearanceSection } from './appearance-section.tsx'
import { CharacterSection } from './character/character-section.tsx'
import { DevBuildSection } from './dev-build/dev-build-section.tsx'
import { CharacterKeysRow, LoginItemRow, ReplayTourRow, SetupRow } from './general-rows.tsx'
import { NoticeRows } from './notice-rows.tsx'
import { GateRows } from './privacy/gate-rows.tsx'
import { MachineRows } from './privacy/machine-rows.tsx'
import { MemoryRows } from './privacy/memory-rows.tsx'
import { PrivacySection } from './privacy/privacy-section.tsx'
import { StandingRows } from './privacy/standing-rows.tsx'
import styles from './profile.module.css'
import { ReportProblemPage } from './report/report-page.tsx'
import { RulesMemorySection } from './rules/rules-section.tsx'
import { SpeaksRow } from './speaks-row.tsx'
import { BluetoothMicRow, KnockRow, TalkKeysRow } from './talk-rows.tsx'
import { VoiceSection } from './voice-section.tsx'

/**
 * The inherited texts fill the row in the settings, and Page is what opens from it. The key of the
 * entry in SUB_PAGES serves as the id of the page.
 */
interface SubPage extends RowText {
  Page: ComponentType<{ onBack(): void }>
  /** The label of the button that opens it. */
  action: string
}

/** The pages that open in place of the settings. */
const SUB_PAGES: Record<string, SubPage> = {
  usage: {
    Page: UsagePage,
    action: 'Show usage',
    icon: 'chart',
    tint: 'blue',
    title: 'Usage',
    about: 'What you asked of Jarn, by day.',
  },
  examples: {
    Page: ExamplesPage,
    action: 'Show examples',
    icon: 'lightbulb',
    tint: 'green',
    title: 'Examples',
    about: 'Things to try.',
  },
  report: {
    Page: ReportProblemPage,
    action: 'Write report',
    icon: 'bug',
    tint: 'orange',
    title: 'Report a problem',
    about: 'You choose what Jarn sends.',
  },
}

function VersionLine() {
  // Without a version the line is left out altogether, so the name never stands there alone.
  const { value: version } = useFetched(async () => (await window.jarn.getConfig()).version, '')
  return version && <p className={styles.version}>Jarn {version}</p>
}

interface Navigation {
  /** The page that was open before. Its button gets the focus back. */
  cameFrom: string
  /**
   * Takes a key of SUB_PAGES. With a key that has no entry, ProfilePage finds no Page and keeps
   * showing the settings.
   */
  onOpen(page: string): void
}

/**
 * Page and action are taken out so that the spread passes only the texts of the row. autoFocus
 * acts on mounting, which is enough here because Settings mounts anew after each sub page: coming
 * from usage, the button “Show usage” gets the focus.
 */
const SubPageRows = ({ cameFrom, onOpen }: Navigation) =>
  Object.entries(SUB_PAGES).map(([id, { Page: _page, action, ...row }]) => (
    <SettingsRow
      key={id}
      {...row}
      control={
        <Button small data-page={id} autoFocus={cameFrom === id} onClick={() => onOpen(id)}>
          {action}
        </Button>
      }
    />
  ))

interface SettingsProps extends PanelPageProps, Navigation {}

function Settings({ settings, save, cameFrom, onOpen }: SettingsProps) {
  const { memory } = usePageData()
  // The page data gives only the first value. After that MemoryRows changes it, and
  // RulesMemorySection follows in the same render.
  const [memoryEnabled, setMemoryEnabled] = useState(memory.memoryEnabled)
  return (
    <div className={styles.page}>
      <AccountCard />
      <ProfileSection title="Character">
        <CharacterSection save={save} />
      </ProfileSection>
      <ProfileSection title="Voice">
        <SpeaksRow />
        <VoiceSection settings={settings} save={save} />
        <TalkKeysRow />
        <KnockRow />
        <BluetoothMicRow />
      </ProfileSection>
      <RulesMemorySection enabled={memoryEnabled} />
      <ProfileSection title="What Jarn sees and keeps">
        <GateRows settings={settings} />
        <StandingRows />
        <MachineRows />
        <MemoryRows enabled={memoryEnabled} onEnabled={setMemoryEnabled} />
      </ProfileSection>
      <PrivacySection />
      <ProfileSection title="Notices">
        <NoticeRows />
      </ProfileSection>
      <ProfileSection title="General">
        <AppearanceSection />
        <LoginItemRow />
        <CharacterKeysRow />
        <SetupRow />
        <ReplayTourRow />
        <SubPageRows cameFrom={cameFrom} onOpen={onOpen} />
      </ProfileSection>
      <DevBuildSection />
      <VersionLine />
    </div>
  )
}

export function ProfilePage(props: PanelPageProps) {
  // Opening usage sets open to usage and clears cameFrom. Going back moves usage to cameFrom and
  // clears open, so at most one of the two names a page.
  const [{ open, cameFrom }, setOpen] = useState({ open: '', cameFrom: '' })
  // The empty object keeps the destructuring from throwing when no sub page is open.
  const { Page } = SUB_PAGES[open] ?? {}
  if (Page) return <Page onBack={() => setOpen({ open: '', cameFrom: open })} />
  return <Settings {...props} cameFrom={cameFrom} onOpen={(page) => setOpen({ open: page, cameFrom: '' })} />
}

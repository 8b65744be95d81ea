/*
 * Draws the window in which the new app appears, as an iPhone simulator or, on Windows, as a
 * browser in phone view. The parent moves `state` from off through booting to app, and the screen
 * swaps its content accordingly. No state is kept here.
 */
import { Camera, House, Smartphone } from 'lucide-react'
import { IS_WIN } from '../../../shared/platform-wording.ts'
import { DemoWindow } from '../shared/demo-window.tsx'
import { WindowControls } from '../shared/window-controls.tsx'
import styles from './simulator-mock.module.css'
import { TodayScreen } from './today-screen.tsx'

const DEVICE = 'iPhone 17 Pro'
const DEV_ADDRESS = 'localhost:5173'
/**
 * The phone area has the role of an image, so this label stands for its whole content in a screen
 * reader.
 */
const LABEL = IS_WIN ? `Chrome, phone view, ${DEV_ADDRESS}` : `iOS Simulator, ${DEVICE}`

interface SimulatorMockProps {
  /**
   * The habit rows and their anchors are mounted only in the `app` state, so a pointer cannot find
   * them earlier.
   */
  state: 'off' | 'booting' | 'app'
  checked: readonly string[]
  celebrate?: string
  active?: boolean
  offset: number
}

/**
 * The date is the real one, always in US English, while the time is fixed. On Windows the
 * placeholder stays empty.
 */
const LockScreen = () => (
  <div className={styles.lock} data-sim-placeholder="">
    {!IS_WIN && (
      <>
        {new Date().toLocaleDateString('en-US', { weekday: 'long', month: 'long', day: 'numeric' })}
        <strong>9:41</strong>
      </>
    )}
  </div>
)

/**
 * On Windows just the bare `i` element remains, without the phone icon.
 */
const BootScreen = () => (
  <div className={styles.boot}>
    {!IS_WIN && <Smartphone size={44} strokeWidth={1.5} />}
    <i />
  </div>
)

/**
 * The icons are drawings without handlers. Their display names serve as keys, so an icon may
 * appear only once in the list.
 */
const TitleBar = () => (
  <header>
    <WindowControls />
    <div>
      <strong>{IS_WIN ? DEV_ADDRESS : DEVICE}</strong>
      {IS_WIN ? 'Chrome · phone view' : 'iOS 26.0'}
    </div>
    {!IS_WIN && [House, Camera, Smartphone].map((Icon) => <Icon key={Icon.displayName} size={15} />)}
  </header>
)

/** The drawn window in which the new app runs: a phone simulator, or a browser in phone view on Windows. */
export const SimulatorMock = ({ state, checked, celebrate, active, offset }: SimulatorMockProps) => (
  <DemoWindow width={330} height={650} offset={offset} active={active} className={styles.simulator}>
    <TitleBar />
    <div
      className={styles.phone}
      role="img"
      aria-label={LABEL}
      data-state={state}
      data-web={IS_WIN || undefined}
    >
      <div className={styles.screen} data-anchor="sim-screen">
        {state === 'off' && <LockScreen />}
        {state === 'booting' && <BootScreen />}
        {state === 'app' && <TodayScreen checked={checked} celebrate={celebrate} />}
        {!IS_WIN && <i className={styles.island} />}
        {!IS_WIN && state === 'app' && <i className={styles.indicator} />}
      </div>
    </div>
  </DemoWindow>
)

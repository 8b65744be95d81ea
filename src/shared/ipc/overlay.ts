import './ipc.ts'

declare module './ipc.ts' {
  interface OverlayEvents {
    'overlay:snow': (snow: { action: 'stop'; active: false }) => void
    'overlay:ringHide': () => void
    'overlay:char': (character: null) => void
  }
}

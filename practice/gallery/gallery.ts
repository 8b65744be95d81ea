// Shows every sample in a frame of its own. Those of the island are sized as its window would be.
import { CONTROLS } from './samples/controls/controls.ts'
import { SAMPLES } from './samples/samples.ts'

const query = new URLSearchParams(location.search)
const cutout = query.get('cutout') === 'true'
const only = new RegExp(query.get('only') ?? '')
const root = document.documentElement

Object.assign(root.dataset, { theme: query.get('theme') ?? 'dark', cutout: String(cutout) })
root.style.setProperty('--menu-bar-height', cutout ? '38px' : '24px')

for (const theme of ['dark', 'light']) {
  for (const withCutout of [false, true]) {
    const link = document.createElement('a')
    link.href = `?theme=${theme}&cutout=${withCutout}`
    link.textContent = `${theme}, ${withCutout ? 'with' : 'without'} a cutout`
    document.querySelector('nav')!.append(link)
  }
}

const names = Object.keys({ ...CONTROLS, ...SAMPLES })
// For the pictures, which are taken of one group after the other.
Object.assign(window, { sampleNames: names })

for (const name of names.filter((name) => only.test(name))) {
  const figure = document.createElement('figure')
  const caption = Object.assign(document.createElement('figcaption'), { textContent: name })
  query.set('sample', name)
  figure.append(
    caption,
    Object.assign(document.createElement('iframe'), {
      title: name,
      src: `./${name in CONTROLS ? 'controls' : 'frame'}.html?${query}`,
    }),
  )
  document.querySelector('main')!.append(figure)
}

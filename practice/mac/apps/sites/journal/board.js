/**
 * Paints three notices on a canvas, so their text exists as pixels and not as elements.
 */
const canvas = document.querySelector('canvas')
const pen = canvas.getContext('2d')
pen.fillStyle = '#f6f1e4'
pen.fillRect(0, 0, canvas.width, canvas.height)
pen.fillStyle = '#1d2b33'
pen.font = '28px sans-serif'
const lines = ['Ferry leaves at noon', 'Low water before supper', 'Gate three is closed']
// The baselines lie at 60, 118 and 176.
for (const [index, line] of lines.entries()) pen.fillText(line, 32, 60 + index * 58)

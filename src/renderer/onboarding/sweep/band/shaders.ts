/**
 * Draws the band on one quad over the whole page: the vertex shader passes the corners through,
 * and the fragment shader measures how far each pixel lies behind the front. `uTravel` holds the
 * direction, an offset for bands from the far edge, and the share of the breadth where the front
 * is foremost. A Gaussian core gets a wake behind it and a glow ahead that falls to about 37% in
 * 60 pixels. Colours are premultiplied, so `uDusk`, which raises the alpha alone, darkens the
 * page.
 */
export const BAND_VERTEX = `
attribute vec2 a;
void main() {
  gl_Position = vec4(a, 0.0, 1.0);
}`

/** A lit band along the front, with a wake behind it. Lengths are CSS pixels. */
export const BAND_FRAGMENT = `
precision highp float;
uniform vec2 uRes;
uniform float uDpr;
uniform vec4 uTravel;
uniform vec2 uOrigin;
uniform float uFront;
uniform float uCurve;
uniform float uAlpha;
uniform float uDusk;
uniform float uTight;
uniform float uBrightness;
uniform float uWake;
uniform float uSwell;
uniform float uTime;
uniform vec3 uC0;
uniform vec3 uC1;
uniform vec3 uC2;
uniform vec3 uC3;

void main() {
  vec2 p = vec2(gl_FragCoord.x, uRes.y - gl_FragCoord.y) / uDpr;
  vec2 size = uRes / uDpr;
  // For a ring, the axis has no length.
  bool isRing = uTravel.x == 0.0 && uTravel.y == 0.0;
  float along = isRing ? distance(p, uOrigin) : dot(p, uTravel.xy) + uTravel.z;
  vec2 side = abs(uTravel.yx);
  float across = isRing ? 0.5 : dot(p, side) / dot(size, side);
  float bow = clamp((across - uTravel.w) / 0.5, -1.0, 1.0);
  float behind = (isRing ? uFront : uFront - uCurve * bow * bow) - along;
  // The band is widest where the front is foremost.
  float breadth = 390.0 / uTight * (1.0 - uSwell * bow * bow);
  float light = exp(-pow(behind / breadth, 2.0));
  float glow = behind > 0.0 ? 0.3 * exp(-4.0 * behind / uWake) : 0.22 * exp(behind / 60.0);
  light += glow * uBrightness * (1.0 - light);
  // To the last colour and back, so that they never jump.
  float at = abs(2.0 * fract(across * 0.4 + uTime * 0.025) - 1.0) * 3.0;
  vec3 color = mix(mix(uC0, uC1, clamp(at, 0.0, 1.0)), mix(uC2, uC3, clamp(at - 2.0, 0.0, 1.0)),
    smoothstep(0.8, 2.2, at));
  float a = clamp(light * uAlpha, 0.0, 1.0);
  gl_FragColor = vec4(color * a, a + (1.0 - a) * uDusk);
}`

/**
 * Draws a picture of the page again, drawn towards a point and softened around it, with a ripple that runs outwards. It
 * is transparent where the picture would not differ from the page under it. Lengths are CSS pixels.
 */
export const FIELD_SHADER = `#version 300 es
precision highp float;

uniform sampler2D uPage;
uniform vec2 uRes;
uniform float uDpr;
uniform vec2 uO;
uniform float uSpan;
uniform float uReach;
uniform float uScale;
uniform float uWidth;
uniform vec2 uLean;
uniform vec4 uWave;
uniform float uSplit;
uniform float uGather;
uniform float uHaze;
uniform float uFront;
uniform float uRing;
uniform vec4 uKeep;
uniform float uKeepR;
out vec4 outColor;

const int READS = 16;

vec3 read(vec2 at, float level) {
  return textureLod(uPage, clamp(at / uRes, 0.0, 1.0), level).rgb;
}

vec3 softRead(vec2 at, float blur, float level) {
  if (blur < 0.4) return read(at, 0.0);
  vec3 sum = vec3(0.0);
  for (int i = 0; i < READS; i++) {
    float angle = float(i) * 2.39996;
    float far = sqrt(float(i) / float(READS)) * blur;
    sum += read(at + far * vec2(cos(angle), sin(angle)), level);
  }
  return sum / float(READS);
}

void main() {
  vec2 px = vec2(gl_FragCoord.x / uDpr, uRes.y - gl_FragCoord.y / uDpr);
  vec2 d = px - uO;
  float dist = length(d);
  vec2 dir = dist > 0.001 ? d / dist : vec2(0.0);
  float within = 1.0 - smoothstep(0.6 * uReach, uReach, dist);

  float near = exp(-dist / (uLean.y * uSpan));
  vec2 move = d * uGather * uLean.x * near;
  // Within 48 pixels of the point something is about to stand.
  float blur = uHaze * uWave.x * uScale * near * near * smoothstep(48.0, 48.0 + 0.22 * uSpan, dist);

  float u = (dist - uFront) / uWidth;
  float crest = exp(-u * u);
  float trough = exp(-pow((u + 2.6) / 1.4, 2.0));
  move -= dir * (crest * uWave.y - trough * uWave.z) * uRing * uScale;
  blur += uWave.w * uScale * uRing * exp(-pow((0.5 * u + 0.2) / 0.9, 2.0));
  move *= within;
  blur *= within;

  float shown = smoothstep(0.2, 1.2, length(move) + blur);
  if (uKeep.z > 0.0) {
    vec2 q = abs(px - uKeep.xy) - uKeep.zw + uKeepR;
    float outside = length(max(q, 0.0)) + min(max(q.x, q.y), 0.0) - uKeepR;
    shown *= smoothstep(-0.5, 0.5, outside);
  }
  if (shown <= 0.0) {
    outColor = vec4(0.0);
    return;
  }

  vec2 at = px + move;
  float level = blur < 0.4 ? 0.0 : max(0.0, log2(blur * uDpr / 5.0));
  vec3 color = softRead(at, blur, level);
  float split = crest * uRing * uSplit * uScale * within;
  if (split > 0.3) {
    color.r = softRead(at + dir * split, blur, level).r;
    color.b = softRead(at - dir * split, blur, level).b;
  }
  outColor = vec4(color * shown, shown);
}`

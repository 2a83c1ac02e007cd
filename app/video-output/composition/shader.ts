/** What the graphics device does with the corners of warped zones. */
export interface Shader {
  createBuffer(corners: readonly number[]): WebGLBuffer;
  createTexture(picture?: TexImageSource): WebGLTexture;
  fill(texture: WebGLTexture, picture: TexImageSource): void;
  clear(): void;
  draw(what: Triangles): void;
}

interface Triangles {
  video: WebGLTexture;
  /** How much of each place on the window is left by the masks. */
  uncovered: WebGLTexture;
  /** For each corner three numbers on the window, then two in the video. */
  corners: WebGLBuffer;
  count: number;
}

const VERTEX = `
attribute vec3 onWindow;
attribute vec2 inVideo;
varying vec2 place;
varying vec2 mask;
void main() {
  gl_Position = vec4(onWindow, 1.0);
  place = inVideo;
  mask = vec2(onWindow.x + 1.0, 1.0 - onWindow.y) / 2.0;
}`;

const FRAGMENT = `
precision highp float;
uniform sampler2D video;
uniform sampler2D uncovered;
varying vec2 place;
varying vec2 mask;
void main() {
  bool isInside = place == clamp(place, 0.0, 1.0);
  vec3 colour = isInside ? texture2D(video, place).rgb : vec3(0.0);
  float left = texture2D(uncovered, mask).a;
  gl_FragColor = vec4(colour * left, left);
}`;

const FLOAT_BYTES = 4;

export function createShader(gl: WebGLRenderingContext): Shader {
  const program = gl.createProgram();
  for (const [type, source] of [
    [gl.VERTEX_SHADER, VERTEX],
    [gl.FRAGMENT_SHADER, FRAGMENT],
  ] as const) {
    const shader = gl.createShader(type);
    if (!shader) continue;
    gl.shaderSource(shader, source);
    gl.compileShader(shader);
    gl.attachShader(program, shader);
  }
  gl.linkProgram(program);
  gl.useProgram(program);
  gl.uniform1i(gl.getUniformLocation(program, 'video'), 0);
  gl.uniform1i(gl.getUniformLocation(program, 'uncovered'), 1);
  gl.enable(gl.DEPTH_TEST);
  gl.enable(gl.BLEND);
  gl.blendFunc(gl.ONE, gl.ONE_MINUS_SRC_ALPHA);
  const onWindow = gl.getAttribLocation(program, 'onWindow');
  const inVideo = gl.getAttribLocation(program, 'inVideo');
  gl.enableVertexAttribArray(onWindow);
  gl.enableVertexAttribArray(inVideo);

  function fill(texture: WebGLTexture, picture: TexImageSource): void {
    gl.activeTexture(gl.TEXTURE0);
    gl.bindTexture(gl.TEXTURE_2D, texture);
    gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA, gl.RGBA, gl.UNSIGNED_BYTE, picture);
  }

  return {
    fill,

    createBuffer(corners) {
      const buffer = gl.createBuffer();
      gl.bindBuffer(gl.ARRAY_BUFFER, buffer);
      gl.bufferData(gl.ARRAY_BUFFER, new Float32Array(corners), gl.STATIC_DRAW);
      return buffer;
    },

    createTexture(picture) {
      const texture = gl.createTexture();
      gl.bindTexture(gl.TEXTURE_2D, texture);
      // Without these, only pictures of some sizes could be drawn.
      gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_WRAP_S, gl.CLAMP_TO_EDGE);
      gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_WRAP_T, gl.CLAMP_TO_EDGE);
      gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_MIN_FILTER, gl.LINEAR);
      if (picture) fill(texture, picture);
      return texture;
    },

    clear() {
      gl.clear(gl.COLOR_BUFFER_BIT | gl.DEPTH_BUFFER_BIT);
    },

    draw({ video, uncovered, corners, count }) {
      gl.activeTexture(gl.TEXTURE0);
      gl.bindTexture(gl.TEXTURE_2D, video);
      gl.activeTexture(gl.TEXTURE1);
      gl.bindTexture(gl.TEXTURE_2D, uncovered);
      gl.bindBuffer(gl.ARRAY_BUFFER, corners);
      gl.vertexAttribPointer(onWindow, 3, gl.FLOAT, false, 5 * FLOAT_BYTES, 0);
      gl.vertexAttribPointer(inVideo, 2, gl.FLOAT, false, 5 * FLOAT_BYTES, 3 * FLOAT_BYTES);
      gl.drawArrays(gl.TRIANGLES, 0, count);
    },
  };
}

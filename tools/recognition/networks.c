/* The recogniser's inner loops, for WebAssembly with SIMD. Pictures are rows x columns x channels. `make networks.wasm` builds it. */
#include <stdint.h>
#include <wasm_simd128.h>
#define EXPORT __attribute__((visibility("default")))
#define INLINE static inline __attribute__((always_inline))

/* One convolution. T spots of a row are worked out together, eight outputs at a time, so that all sums stay in registers. */
INLINE void spots(const int T, const float *in, int in_row, int inputs, const float *weights, const float *bias, float *out, int height, int width, int outputs, int out_row, int size, int stride, int relu) {
  const v128_t lowest = wasm_f32x4_splat(relu ? 0 : -1e30f);
  for (int o = 0; o < outputs; o += 8)
    for (int y = 0; y < height; y++) {
      const v128_t bias0 = wasm_v128_load(bias + o), bias1 = wasm_v128_load(bias + o + 4);
      for (int x = 0; x < width; x += T) {
        const int count = width - x < T ? width - x : T;
        int at[6];
        v128_t sum[12];
        for (int i = 0; i < T; i++) {
          sum[i * 2] = bias0;
          sum[i * 2 + 1] = bias1;
          at[i] = (i < count ? i : 0) * stride * inputs;
        }
        const float *weight = weights + o * size * size * inputs;
        for (int r = 0; r < size; r++) {
          const float *p = in + (y * stride + r) * in_row + x * stride * inputs;
          for (int c = 0; c < size * inputs; c++, weight += 8, p++) {
            const v128_t a = wasm_v128_load(weight), b = wasm_v128_load(weight + 4);
#pragma clang loop unroll(full)
            for (int i = 0; i < T; i++) {
              const v128_t v = wasm_v128_load32_splat(p + at[i]);
              sum[i * 2] = wasm_f32x4_add(sum[i * 2], wasm_f32x4_mul(v, a));
              sum[i * 2 + 1] = wasm_f32x4_add(sum[i * 2 + 1], wasm_f32x4_mul(v, b));
            }
          }
        }
        float *to = out + y * out_row + x * outputs + o;
#pragma clang loop unroll(full)
        for (int i = 0; i < T; i++)
          if (i < count) {
            wasm_v128_store(to + i * outputs, wasm_f32x4_max(sum[i * 2], lowest));
            wasm_v128_store(to + i * outputs + 4, wasm_f32x4_max(sum[i * 2 + 1], lowest));
          }
      }
    }
}

/* weights: for each eight outputs: rows x columns x inputs x 8. in_row, out_row: floats from one row to the next. */
EXPORT void convolve(const float *in, int in_row, int inputs, const float *weights, const float *bias, float *out, int height, int width, int outputs, int out_row, int size, int stride, int relu) {
  if (width % 4 == 0 && width < 24) spots(4, in, in_row, inputs, weights, bias, out, height, width, outputs, out_row, size, stride, relu);
  else spots(6, in, in_row, inputs, weights, bias, out, height, width, outputs, out_row, size, stride, relu);
}

/* Adds a picture to another that is `scale` times as large. */
EXPORT void add(const float *in, int in_row, float *out, int height, int width, int channels, int out_row, int scale) {
  for (int y = 0; y < height; y++)
    for (int x = 0; x < width; x++) {
      const float *from = in + y / scale * in_row + x / scale * channels;
      float *to = out + y * out_row + x * channels;
      for (int c = 0; c < channels; c += 4) wasm_v128_store(to + c, wasm_f32x4_add(wasm_v128_load(to + c), wasm_v128_load(from + c)));
    }
}

/* A photo as the finder wants it, or its mirror image. */
EXPORT void unfold(const uint8_t *photo, int photo_width, float *out, int height, int width, int out_row, int mirrored) {
  for (int y = 0; y < height; y++)
    for (int x = 0; x < width; x++)
      for (int c = 0; c < 3; c++) out[y * out_row + x * 3 + c] = photo[(y * photo_width + (mirrored ? width - 1 - x : x)) * 3 + c] / 255.f - .5f;
}

EXPORT void halve(const uint8_t *photo, int width, int height, uint8_t *out) {
  for (int y = 0; y < height / 2; y++)
    for (int x = 0; x < width / 2; x++)
      for (int c = 0; c < 3; c++) {
        const uint8_t *p = photo + (y * 2 * width + x * 2) * 3 + c;
        *out++ = (p[0] + p[3] + p[width * 3] + p[width * 3 + 3] + 2) >> 2;
      }
}

/* Cuts out a turned rectangle in white light. (x, y) is its middle; one pixel to the right in it is (right_x, right_y) in the photo. */
EXPORT void cut(const uint8_t *photo, int photo_width, int photo_height, float x, float y, float right_x, float right_y, float red, float green, float blue, float *out, int height, int width, int out_row) {
  const float gain[3] = {red / 255, green / 255, blue / 255};
  for (int r = 0; r < height; r++)
    for (int q = 0; q < width; q++) {
      const float across = q - (width - 1) * .5f, down = r - (height - 1) * .5f;
      float u = x - .5f + right_x * across - right_y * down, v = y - .5f + right_y * across + right_x * down;
      u = u < 0 ? 0 : u > photo_width - 1.001f ? photo_width - 1.001f : u;
      v = v < 0 ? 0 : v > photo_height - 1.001f ? photo_height - 1.001f : v;
      const int i = u, j = v;
      const float a = u - i, b = v - j;
      const uint8_t *p = photo + (j * photo_width + i) * 3, *below = p + photo_width * 3;
      for (int c = 0; c < 3; c++) {
        const float top = p[c] * (1 - a) + p[c + 3] * a, low = below[c] * (1 - a) + below[c + 3] * a;
        out[r * out_row + q * 3 + c] = (top * (1 - b) + low * b) * gain[c] - .5f;
      }
    }
}

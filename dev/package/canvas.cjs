/**
 * Under Node, the PDF library loads a drawing library of 30 MB. A worker only reads, and for that it needs no more of it
 * than a matrix that scales and moves, for the glyphs of bitmap fonts. An installed build has this file in its place.
 */
exports.DOMMatrix = class {
  a = 1;
  b = 0;
  c = 0;
  d = 1;
  e = 0;
  f = 0;

  scaleSelf(x, y) {
    this.a *= x;
    this.d *= y;
    return this;
  }

  translateSelf(x, y) {
    this.e += this.a * x;
    this.f += this.d * y;
    return this;
  }
};
exports.ImageData = class {};
exports.Path2D = class {};

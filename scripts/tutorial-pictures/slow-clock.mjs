// The server's clock for pictures: it begins at PICTURE_TIME and hardly moves, so that no minute passes meanwhile.
const RealDate = Date;
const begun = RealDate.now();
const begins = RealDate.parse(process.env.PICTURE_TIME);

globalThis.Date = class extends RealDate {
  constructor(...parts) {
    if (parts.length) super(...parts);
    else super(Date.now());
  }
  static now() {
    return begins + Math.floor((RealDate.now() - begun) / 100);
  }
};

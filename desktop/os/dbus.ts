/**
 * A small client of the message bus of Linux desktops: calls, their answers, and signals.
 *
 * Values follow their D-Bus type: numbers, strings, arrays for arrays and structs, `[key, value]` pairs for dictionaries.
 * A variant is written as `[type, value]` and read as its value alone.
 */
import { once } from "node:events";
import { connect } from "node:net";

/**
 * Booleans are the numbers 0 and 1.
 */
export type BusValue = number | string | readonly BusValue[];

/**
 * `types` is a D-Bus signature, and `values` holds one value for each complete type in it: "su"
 * takes a string and a number.
 */
export interface BusCall {
  to: string;
  path: string;
  interface: string;
  member: string;
  types?: string;
  values?: readonly BusValue[];
}

export interface BusSignal {
  path: string;
  member: string;
  values: readonly BusValue[];
}

/**
 * The kind of a message, held in its second byte.
 */
const CALL = 1;
const ANSWER = 2;
const FAILURE = 3;
const SIGNAL = 4;
/**
 * Codes of the header fields. `answers` holds the serial of the call that a reply belongs to,
 * `failure` the name of an error.
 */
const FIELDS = { path: 1, interface: 2, member: 3, failure: 4, answers: 5, to: 6, types: 8 };

/**
 * Types not listed here, such as numbers of 32 bits, strings and arrays, align to 4.
 */
const ALIGNMENT: Record<string, number> = { y: 1, g: 1, v: 1, n: 2, q: 2, x: 8, t: 8, d: 8, "(": 8, "{": 8 };
const alignmentOf = (type: string) => ALIGNMENT[type[0]!] ?? 4;

/** Cuts "ua{sv}s" into "u", "a{sv}" and "s". */
function singleTypes(types: string): string[] {
  const found: string[] = [];
  let start = 0;
  let depth = 0;
  for (let at = 0; at < types.length; at++) {
    if ("({".includes(types[at]!)) depth += 1;
    else if (")}".includes(types[at]!)) depth -= 1;
    // An "a" is only the beginning of a type, so `start` stays on it: in "ua{sv}s" the second
    // piece runs from the "a" to the closing brace.
    if (depth > 0 || types[at] === "a") continue;
    found.push(types.slice(start, at + 1));
    start = at + 1;
  }
  return found;
}

/**
 * Appends a value in little-endian form. Padding is counted from the start of `out`, so `out` must
 * begin where the message has a multiple of 8.
 */
function write(out: number[], type: string, value: BusValue): void {
  const align = (size: number) => {
    while (out.length % size) out.push(0);
  };
  // Appends when `at` is the end of the array, and overwrites when it lies before.
  const number = (into: number[], at: number, given: number) => {
    for (let byte = 0; byte < 4; byte++) into[at + byte] = (given >>> (8 * byte)) & 255;
  };
  align(alignmentOf(type));
  if (type === "y") out.push(value as number);
  else if (type === "u" || type === "b") number(out, out.length, value as number);
  else if (type === "s" || type === "o" || type === "g") {
    // The length counts UTF-8 bytes, not characters, and leaves out the closing zero.
    const bytes = Buffer.from(value as string);
    if (type === "g") out.push(bytes.length);
    else number(out, out.length, bytes.length);
    out.push(...bytes, 0);
  } else if (type === "v") {
    const [inner, held] = value as [string, BusValue];
    write(out, "g", inner);
    write(out, inner, held);
  } else if (type[0] === "a") {
    // The length is known only after the items are written, so four zeros hold its place.
    const length = out.length;
    number(out, length, 0);
    // This padding is there even for an empty array and does not count in its length. `[["A",
    // "b"]]` as `a{ss}` at position 0 has its length in bytes 0 to 3, its items from 8 to 21, and
    // so a length of 14.
    align(alignmentOf(type.slice(1)));
    const start = out.length;
    for (const item of value as BusValue[]) write(out, type.slice(1), item);
    number(out, length, out.length - start);
  } else if (type[0] === "(" || type[0] === "{") {
    singleTypes(type.slice(1, -1)).forEach((inner, index) => {
      write(out, inner, (value as BusValue[])[index]!);
    });
  } else throw new Error(`Cannot write the type ${type}`);
}

/** Reads values one after another. Positions are counted from the start of a message, as its alignment is. */
function Reader(bytes: Buffer, from: number) {
  let at = from;
  // Moves past `size` bytes and returns where they began.
  function take(size: number) {
    at += size;
    return at - size;
  }
  function read(type: string): BusValue {
    at = Math.ceil(at / alignmentOf(type)) * alignmentOf(type);
    if (type === "y") return bytes.readUInt8(take(1));
    if (type === "n") return bytes.readInt16LE(take(2));
    if (type === "q") return bytes.readUInt16LE(take(2));
    if (type === "i") return bytes.readInt32LE(take(4));
    // Whole numbers beyond 2^53 lose precision here.
    if (type === "x") return Number(bytes.readBigInt64LE(take(8)));
    if (type === "t") return Number(bytes.readBigUInt64LE(take(8)));
    if (type === "d") return bytes.readDoubleLE(take(8));
    if ("ubh".includes(type)) return bytes.readUInt32LE(take(4));
    if ("sog".includes(type)) {
      const length = type === "g" ? bytes.readUInt8(take(1)) : bytes.readUInt32LE(take(4));
      // One byte more than the text, for its closing zero.
      const start = take(length + 1);
      return bytes.toString("utf8", start, start + length);
    }
    // The inner read takes the signature and moves on, so the outer one starts at the value.
    if (type === "v") return read(read("g") as string);
    if (type[0] === "a") {
      const length = bytes.readUInt32LE(take(4));
      // The padding comes before `end` is set because the length does not include it.
      at = Math.ceil(at / alignmentOf(type.slice(1))) * alignmentOf(type.slice(1));
      const end = at + length;
      const items: BusValue[] = [];
      while (at < end) items.push(read(type.slice(1)));
      return items;
    }
    return singleTypes(type.slice(1, -1)).map(read);
  }
  return read;
}

/** Where the user's session has its bus: a path, or with a leading zero byte a name that only Linux knows. */
function busAddress(env: NodeJS.ProcessEnv): string {
  // From "unix:path=/run/user/1000/bus,guid=1f" this takes "/run/user/1000/bus". An unset or
  // different address leaves `place` undefined.
  const [, kind, place] = /^unix:(path|abstract)=([^,;]+)/.exec(env.DBUS_SESSION_BUS_ADDRESS ?? "") ?? [];
  if (!place) return `${env.XDG_RUNTIME_DIR ?? `/run/user/${process.getuid?.()}`}/bus`;
  return (kind === "abstract" ? "\0" : "") + decodeURIComponent(place);
}

/** Rejects when there is no bus, as on a machine without a desktop. */
export async function openBus(env = process.env) {
  const socket = connect(busAddress(env));
  await once(socket, "connect");
  // Never resolves, so racing it against an answer can only turn a lost connection into an error.
  const gone = once(socket, "close").then((): never => {
    throw new Error("The message bus is gone.");
  });
  // Without a handler, a connection closed while no call is waiting would raise an unhandled
  // rejection.
  gone.catch(() => {});
  // The user's number goes as the hex of its decimal digits: 1000 becomes 31303030.
  socket.write(`\0AUTH EXTERNAL ${Buffer.from(String(process.getuid?.())).toString("hex")}\r\n`);
  const [reply] = (await Promise.race([once(socket, "data"), gone])) as [Buffer];
  if (!reply.toString().startsWith("OK")) throw new Error("The message bus refuses this user.");
  socket.write("BEGIN\r\n");

  // Calls without an answer yet, by their serial.
  const waiting = new Map<number, PromiseWithResolvers<readonly BusValue[]>>();
  const listeners = new Set<(signal: BusSignal) => void>();
  let serial = 0;
  let unread = Buffer.alloc(0);

  function receive(message: Buffer, bodyStart: number) {
    // The array of header fields begins with its own length at byte 12. Fields may come in any
    // order, hence the map.
    const fields = new Map(Reader(message, 12)("a(yv)") as [number, BusValue][]);
    const read = Reader(message, bodyStart);
    const values = singleTypes((fields.get(FIELDS.types) ?? "") as string).map(read);
    // A signal answers no call, so nothing is found for it.
    const call = waiting.get(fields.get(FIELDS.answers) as number);
    waiting.delete(fields.get(FIELDS.answers) as number);
    if (message[1] === ANSWER) call?.resolve(values);
    else if (message[1] === FAILURE) call?.reject(new Error(`${fields.get(FIELDS.failure)}: ${values[0] ?? ""}`));
    else if (message[1] === SIGNAL) {
      const signal = { path: fields.get(FIELDS.path) as string, member: fields.get(FIELDS.member) as string, values };
      for (const listener of listeners) listener(signal);
    }
  }

  socket.on("data", (chunk: Buffer) => {
    unread = Buffer.concat([unread, chunk]);
    // A chunk may hold several messages or part of one. The first 16 bytes tell how long a message
    // is.
    while (unread.length >= 16) {
      // The fields are padded to a multiple of 8: with 61 bytes of them the body starts at 80, and
      // with 10 bytes of body the message ends at 90.
      const bodyStart = 16 + Math.ceil(unread.readUInt32LE(12) / 8) * 8;
      const end = bodyStart + unread.readUInt32LE(4);
      if (unread.length < end) return;
      receive(unread.subarray(0, end), bodyStart);
      unread = unread.subarray(end);
    }
  });
  // Node throws an "error" event that nobody listens to. The "close" that follows is what rejects
  // `gone`.
  socket.on("error", () => {});

  function call({ to, path, interface: face, member, types = "", values = [] }: BusCall) {
    // Built first, because the header states its length. It may be aligned on its own since it
    // will start at a multiple of 8.
    const body: number[] = [];
    singleTypes(types).forEach((type, index) => {
      write(body, type, values[index]!);
    });
    const fields: BusValue = [
      [FIELDS.path, ["o", path]],
      [FIELDS.interface, ["s", face]],
      [FIELDS.member, ["s", member]],
      [FIELDS.to, ["s", to]],
      [FIELDS.types, ["g", types]],
    ];
    // Raised before use, because D-Bus does not allow the serial 0.
    serial += 1;
    // Little-endian, a call, no flags, protocol version 1.
    const message: number[] = ["l".charCodeAt(0), CALL, 0, 1];
    for (const number of [body.length, serial]) write(message, "u", number);
    write(message, "a(yv)", fields);
    // Pads the header up to the body; the length of the fields does not count these bytes.
    while (message.length % 8) message.push(0);
    const answer = Promise.withResolvers<readonly BusValue[]>();
    waiting.set(serial, answer);
    socket.write(Buffer.from([...message, ...body]));
    return Promise.race([answer.promise, gone]);
  }

  const toBus = { to: "org.freedesktop.DBus", path: "/org/freedesktop/DBus", interface: "org.freedesktop.DBus" };
  // The bus demands this call before any other and gives the connection its unique name.
  await call({ ...toBus, member: "Hello" });

  return {
    call,
    /** Rejects when the connection has ended. */
    gone,
    /** Hears the signals of an interface from now on. */
    async listen(interfaceName: string, listener: (signal: BusSignal) => void) {
      // Added before the rule is sent, so that a signal arriving right behind the bus's answer is
      // not missed.
      listeners.add(listener);
      const rule = `type='signal',interface='${interfaceName}'`;
      await call({ ...toBus, member: "AddMatch", types: "s", values: [rule] });
    },
    // Closing rejects `gone`, and with it the calls still waiting and those made later.
    close: () => socket.destroy(),
  };
}

/**
 * Windows encrypts for its user by itself, with a key that it never hands out. Asking it needs no library that a fresh
 * Windows may lack, and no second program that the start would have to wait for.
 */
import { createRequire } from "node:module";

const UI_FORBIDDEN = 1;

function loadCalls() {
  const koffi = createRequire(import.meta.url)("koffi") as typeof import("koffi");
  const blob = koffi.pointer(koffi.struct({ size: "uint32_t", bytes: "uint8_t *" }));
  const crypt = koffi.load("crypt32.dll");
  const free = koffi.load("kernel32.dll").func("__stdcall", "LocalFree", "void *", ["void *"]);

  /** Both directions take bytes, four things that we do without, flags, and the place for their answer. */
  function direction(name: string) {
    const parameters = [blob, "void *", "void *", "void *", "void *", "uint32_t", koffi.out(blob)];
    const call = crypt.func("__stdcall", name, "int", parameters);
    return (bytes: Uint8Array) => {
      const answer = { size: 0, bytes: null };
      if (!call({ size: bytes.length, bytes }, null, null, null, null, UI_FORBIDDEN, answer)) {
        throw new Error(`Windows refused ${name}.`);
      }
      const copy = Buffer.from(koffi.decode(answer.bytes, "uint8_t", answer.size));
      free(answer.bytes);
      return copy;
    };
  }
  return { protect: direction("CryptProtectData"), unprotect: direction("CryptUnprotectData") };
}

export function DataProtection() {
  let loaded: ReturnType<typeof loadCalls> | undefined;
  const calls = () => (loaded ??= loadCalls());
  const encrypt = (text: string): Uint8Array => calls().protect(Buffer.from(text));
  return {
    available() {
      try {
        encrypt("trial");
        return true;
      } catch {
        return false;
      }
    },
    encrypt,
    decrypt: (bytes: Uint8Array) => calls().unprotect(bytes).toString(),
  };
}

/**
 * The backend service to develop and test against: a real HTTP server on loopback that speaks the whole interface, and
 * makes its answers up. There is no AI in it. A test bends it with twists and reads what it was asked:
 *
 *     const backend = await startDevBackend();
 *     backend.next("k12.exam.items", { refuse: "IN_FLIGHT_LIMIT", retryAfter: 1 }, { result: () => ({ questions: [] }) });
 *     backend.ledger.perCall = 1200;
 *     expect(backend.received("k12.exam.items")).toHaveLength(2);
 */
import { randomUUID } from "node:crypto";
import { once } from "node:events";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { Ledger } from "./ledger.ts";
import { Twists } from "./twists.ts";

/** `paceMs`: how long an answer takes, so that whoever watches sees the work go on. */
export async function startDevBackend({ paceMs = 0 } = {}) {
  const account = {
    // New for each run: it opens nothing else, and no other program on this machine knows it.
    deviceToken: `demo-${randomUUID()}`,
    accountName: "Tài khoản minh họa",
    accountEmail: "minh-hoa@lessora.invalid",
  };
  const { take, ...switches } = Twists();
  const ledger = Ledger();

  const server = createServer(async (request, response) => {
    try {
      // The contract is loaded with the first request: the window opens as quickly as without this server.
      const { respond } = await import("./respond.ts");
      await respond(request, response, { token: account.deviceToken, paceMs, ledger, take });
    } catch (error) {
      if (!response.destroyed) console.error("[development backend]", error);
      response.destroy();
    }
  });
  const listen = (port: number) => once(server.listen(port, "127.0.0.1"), "listening");
  function close() {
    const closed = new Promise((resolve) => server.close(resolve));
    server.closeAllConnections();
    return closed;
  }
  await listen(0);
  const { port } = server.address() as AddressInfo;

  return {
    url: `http://127.0.0.1:${port}`,
    account,
    ledger,
    ...switches,
    /** Breaks every connection and takes no new one: to the application, the network is gone. */
    close,
    /** Comes back after `close`, at the same address and with its books. */
    reopen: () => listen(port),
  };
}

/*
 * Runs the client against a private `dbus-daemon`, so that neither the desktop's own bus nor its
 * programs matter. The daemon's printed address reaches `openBus` through `env`, and each test
 * opens and closes its own connections.
 */
import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import { afterAll, beforeAll, describe, expect, test } from "vitest";
import { openBus } from "./dbus.ts";

const BUS = { to: "org.freedesktop.DBus", path: "/org/freedesktop/DBus", interface: "org.freedesktop.DBus" };

describe.runIf(process.platform === "linux")("a real message bus", () => {
  let daemon: ChildProcess;
  let env: NodeJS.ProcessEnv;

  beforeAll(async () => {
    daemon = spawn("dbus-daemon", ["--session", "--nofork", "--print-address"], {
      stdio: ["ignore", "pipe", "ignore"],
    });
    // The daemon prints its address once it can be reached, so waiting for this output also waits
    // for the bus.
    const [address] = await once(daemon.stdout!, "data");
    env = { DBUS_SESSION_BUS_ADDRESS: String(address).trim() };
  });
  afterAll(() => void daemon.kill());

  test("calls are answered, with values of every shape", async () => {
    const bus = await openBus(env);
    const call = (member: string, types = "", values: Parameters<typeof bus.call>[0]["values"] = []) =>
      bus.call({ ...BUS, member, types, values });
    // A dictionary of texts with letters of several bytes and an empty value tries byte lengths
    // and the padding between entries.
    await call("UpdateActivationEnvironment", "a{ss}", [
      [
        ["A", "Đề số 1"],
        ["BC", ""],
      ],
    ]);
    expect(await call("RequestName", "su", ["test.first", 0])).toEqual([1]);
    const [credentials] = await call("GetConnectionCredentials", "s", ["test.first"]);
    // The answer has type `a{sv}`; the variant is read as its bare value, so a plain pair is left.
    expect(credentials).toContainEqual(["ProcessID", process.pid]);
    expect((await call("ListNames"))[0]).toContain("test.first");
    // The error's name comes first in the message that a failed call rejects with.
    await expect(call("GetNameOwner", "s", ["test.nobody"])).rejects.toThrow("NameHasNoOwner");
    bus.close();
    await expect(call("ListNames")).rejects.toThrow();
  });

  test("signals are heard once listened to", async () => {
    const [listener, other] = [await openBus(env), await openBus(env)];
    const heard: unknown[] = [];
    // Awaited, so the bus knows the rule before the other connection causes the signal.
    await listener.listen(BUS.interface, ({ member, values }) => heard.push([member, values[0]]));
    await other.call({ ...BUS, member: "RequestName", types: "su", values: ["test.second", 0] });
    // The signal travels over another socket than the answer to `RequestName`, so it may come
    // later.
    await expect.poll(() => heard).toContainEqual(["NameOwnerChanged", "test.second"]);
    listener.close();
    other.close();
  });
});

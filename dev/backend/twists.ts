/** The switches of the development backend, and its record of what it was asked. */
import type { IncomingHttpHeaders } from "node:http";
import type { CatalogueSkillId } from "#core/ai/skills.ts";
import type { BackendErrorCode } from "#core/base/errors.ts";

/** What a request asks for: a skill, or one of the other endpoints. */
export type Target = CatalogueSkillId | "health" | "usage" | "jobUsage" | "estimate" | "feedback" | "promptVersions";

export interface Received {
  target: Target;
  path: string;
  headers: IncomingHttpHeaders;
  /** Undefined without one. */
  body: unknown;
}

/** How one answer departs from the usual. An empty twist lets it pass. */
export interface Twist {
  /** Holds the answer back until this has settled. */
  until?(request: Received): unknown;
  refuse?: BackendErrorCode;
  retryAfter?: number;
  /** The refused call is charged all the same. */
  billed?: boolean;
  /** Breaks the connection. A skill call is charged before. */
  drop?: boolean;
  /** Sends this in place of a reply of the contract. */
  raw?: { status?: number; contentType?: string; body: string };
  /** Answers this in place of what was made up; of a stream, its text. */
  result?(madeUp: unknown, input: unknown): unknown;
  /** Of a stream: `until`, `refuse` and `drop` come only after so many events. */
  afterEvents?: number;
}

export function Twists() {
  const requests: Received[] = [];
  const queued = new Map<Target, Twist[]>();
  const standing = new Map<Target, Twist>();
  const next = (target: Target, ...twists: Twist[]) => {
    queued.set(target, [...(queued.get(target) ?? []), ...twists]);
  };

  return {
    /** Records a request and answers its twist. */
    take(request: Received): Twist {
      requests.push(request);
      return queued.get(request.target)?.shift() ?? standing.get(request.target) ?? {};
    },
    /** The requests so far, in their order; without a target, all of them. */
    received: (target?: Target) => requests.filter((request) => target === undefined || request.target === target),
    /** One twist for each of the next requests. */
    next,
    /** For every request that has no twist of its own, until another is set. */
    always: (target: Target, twist: Twist) => void standing.set(target, twist),
    /** Keeps the next request waiting until the test releases it. */
    hold(target: Target, twist: Twist = {}) {
      const arrived = Promise.withResolvers<Received>();
      const released = Promise.withResolvers<void>();
      next(target, {
        ...twist,
        until(request) {
          arrived.resolve(request);
          return released.promise;
        },
      });
      return { arrived: arrived.promise, release: released.resolve };
    },
  };
}
export type Twists = ReturnType<typeof Twists>;

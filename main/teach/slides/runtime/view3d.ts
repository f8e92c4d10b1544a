/** A 3D scene with a camera that orbits it: a slide's script adds the objects, the runtime draws and turns them. */
import type * as Three from "three";
import { clamp } from "./page.ts";

/** Only a page whose slides use the library holds it. */
export const threeLibrary = () => (window as { THREE?: typeof Three }).THREE;

const DEFAULTS = { fov: 38, far: 300, theta: 0.5, phi: 0.95, r: 17, rmin: 5, rmax: 40 };

export type View3dOptions = Partial<typeof DEFAULTS> & {
  target?: Three.Vector3;
  lights?: boolean;
  autoRotate?: boolean;
};

/** Radians a second. */
const AUTO_ROTATION = 0.06;
/** Radians for each px of the stage that the pointer moves. */
const DRAG = { theta: 0.008, phi: 0.006 };
/** The camera stays short of the pole and above the ground. */
const PHI = { least: 0.12, most: 1.48 };
const ZOOM = { out: 1.08, in: 0.93 };
const MAX_PIXEL_RATIO = 2;

/** `slide` is the index of the slide that holds `el`; `scale` tells the stage's present one. */
export function View3d(el: HTMLElement, options: View3dOptions, { slide, scale }: { slide: number; scale(): number }) {
  const THREE = threeLibrary();
  if (!THREE) throw new Error("LX.view3d cần THREE nhưng trang chưa nạp");
  const option = (name: keyof typeof DEFAULTS) => (typeof options[name] === "number" ? options[name] : DEFAULTS[name]);

  // Without its drawing buffer the canvas would be empty in prints and captures.
  const renderer = new THREE.WebGLRenderer({ antialias: true, alpha: true, preserveDrawingBuffer: true });
  const canvas = renderer.domElement;
  canvas.style.cssText = "display:block;width:100%;height:100%;touch-action:none;cursor:grab";
  el.prepend(canvas);

  const scene = new THREE.Scene();
  if (options.lights !== false) {
    const sun = new THREE.DirectionalLight(0xffffff, 0.75);
    sun.position.set(5, 12, 8);
    scene.add(new THREE.AmbientLight(0xffffff, 0.55), sun);
  }
  const camera = new THREE.PerspectiveCamera(option("fov"), 1, 0.1, option("far"));
  const target = options.target ?? new THREE.Vector3(0, 0.6, 0);
  let drawingSize = "";

  const view = {
    renderer,
    scene,
    camera,
    cam: camera,
    orb: { theta: option("theta"), phi: option("phi"), r: option("r"), target },
    el,
    /** Once the teacher has turned the scene, it stays as they left it. */
    touched: false,
    auto: options.autoRotate !== false,
    slide,
    place() {
      const { theta, phi, r, target } = view.orb;
      camera.position.setFromSphericalCoords(r, phi, theta).add(target);
      camera.lookAt(target.x, target.y, target.z);
    },
    resize() {
      const { clientWidth: width, clientHeight: height } = el;
      const ratio = Math.min(MAX_PIXEL_RATIO, (devicePixelRatio || 1) * scale());
      // A new drawing buffer is costly, and empty until the next frame.
      const size = [width, height, ratio].join();
      if (!width || !height || size === drawingSize) return;
      drawingSize = size;
      renderer.setDrawingBufferSize(width, height, ratio);
      camera.aspect = width / height;
      camera.updateProjectionMatrix();
    },
    render: () => renderer.render(scene, camera),
  };

  let dragged: PointerEvent | undefined;
  canvas.addEventListener("pointerdown", (event) => {
    dragged = event;
    view.touched = true;
    canvas.setPointerCapture(event.pointerId);
  });
  canvas.addEventListener("pointermove", (event) => {
    if (!dragged) return;
    const { orb } = view;
    orb.theta -= (DRAG.theta * (event.clientX - dragged.clientX)) / scale();
    orb.phi = clamp(orb.phi - (DRAG.phi * (event.clientY - dragged.clientY)) / scale(), PHI.least, PHI.most);
    dragged = event;
    view.place();
  });
  const drop = () => {
    dragged = undefined;
  };
  canvas.addEventListener("pointerup", drop);
  canvas.addEventListener("pointercancel", drop);
  const zoom = (event: WheelEvent) => {
    event.preventDefault();
    view.orb.r = clamp(view.orb.r * (event.deltaY > 0 ? ZOOM.out : ZOOM.in), option("rmin"), option("rmax"));
    view.place();
  };
  canvas.addEventListener("wheel", zoom, { passive: false });

  view.place();
  return view;
}
export type View3d = ReturnType<typeof View3d>;

/** Draws a view as it is `dt` seconds later. */
export function drawView(view: View3d, dt: number) {
  if (view.auto && !view.touched && dt > 0) {
    view.orb.theta += AUTO_ROTATION * dt;
    view.place();
  }
  view.render();
}

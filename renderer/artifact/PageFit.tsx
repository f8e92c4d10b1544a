/** Shows a sheet of A4 as large as its place allows. */
import "./PageFit.css";
import { type ReactNode, useCallback, useState } from "react";

/** 210 mm at 96 pixels to the inch. */
const PAGE_WIDTH = 794;
const ZOOM = { least: 30, step: 5, unmeasured: 75 };

/** In percent. */
export function pageFitZoom(width: number, max = 150) {
  if (width <= 0) return Math.min(max, ZOOM.unmeasured);
  const fitting = ZOOM.step * Math.floor((100 * width) / (PAGE_WIDTH * ZOOM.step));
  return Math.min(max, Math.max(ZOOM.least, fitting));
}

/** `room` is the width inside the padding of the element that gets `ref`; 0 until it is measured. */
export function useContainerWidth() {
  const [room, setRoom] = useState(0);
  const ref = useCallback((element: HTMLElement | null) => {
    if (!element) return;
    const measure = () => {
      const { paddingLeft, paddingRight } = getComputedStyle(element);
      const padding = (Number.parseFloat(paddingLeft) || 0) + (Number.parseFloat(paddingRight) || 0);
      setRoom(Math.max(0, element.clientWidth - padding));
    };
    measure();
    if (typeof ResizeObserver === "undefined") return;
    const observer = new ResizeObserver(measure);
    observer.observe(element);
    return () => observer.disconnect();
  }, []);
  return { ref, room };
}

export function PageFit({ className, max = 100, children }: { className?: string; max?: number; children: ReactNode }) {
  const { ref, room } = useContainerWidth();
  const zoom = pageFitZoom(room, max);
  return (
    <div ref={ref} className={className}>
      <div className={`lx-page-fit lx-zoom-${zoom}`} style={{ zoom: zoom / 100 }}>
        {children}
      </div>
    </div>
  );
}

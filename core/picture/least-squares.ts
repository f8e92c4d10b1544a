/** Linear least squares for a handful of unknowns. */

const SINGULAR_PIVOT = 1e-9;

export interface Observation {
  terms: number[];
  value: number;
}

/** The weights by which the terms best add up to the values, or null when the observations do not settle them. */
export function solveLeastSquares(observations: Observation[]) {
  const size = observations[0]?.terms.length ?? 0;
  // The normal equations, each with its right side as a last column.
  const rows = Array.from({ length: size }, (_, row) =>
    Array.from({ length: size + 1 }, (_, column) =>
      observations.reduce((sum, { terms, value }) => sum + terms[row]! * (terms[column] ?? value), 0),
    ),
  );
  // Gauss-Jordan elimination, with the largest value of each column as its pivot.
  for (let column = 0; column < size; column++) {
    const pivot = rows.slice(column).reduce((a, b) => (Math.abs(b[column]!) > Math.abs(a[column]!) ? b : a));
    if (Math.abs(pivot[column]!) < SINGULAR_PIVOT) return null;
    rows[rows.indexOf(pivot)] = rows[column]!;
    const unit = pivot.map((value) => value / pivot[column]!);
    rows.forEach((row, at) => {
      rows[at] = at === column ? unit : row.map((value, i) => value - row[column]! * unit[i]!);
    });
  }
  return rows.map((row) => row[size]!);
}

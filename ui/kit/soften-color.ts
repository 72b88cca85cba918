const TOWARDS = [143, 154, 170];
const KEPT = 0.82;

/** Takes the edge off a section's colour; anything but "#rrggbb" comes back unchanged. */
export const softenColor = (color: string): string => {
  if (!/^#[0-9a-f]{6}$/i.test(color)) return color;
  const channels = TOWARDS.map((target, index) => {
    const channel = Number.parseInt(color.slice(1 + index * 2, 3 + index * 2), 16);
    const mixed = Math.round(KEPT * channel + (1 - KEPT) * target);
    return mixed.toString(16).padStart(2, '0');
  });
  return `#${channels.join('')}`;
};

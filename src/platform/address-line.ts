type AddressParts = Partial<
  Record<'city' | 'subregion' | 'region' | 'street' | 'streetNumber' | 'name', string | null>
>;

/** Formats what the device knows about a location as one line. */
export function formatAddressLine({
  city,
  subregion,
  region,
  street,
  streetNumber,
  name,
}: AddressParts): string | null {
  const house = [street, streetNumber].filter(Boolean).join(', ');
  const parts = [city || subregion || region, house || name].filter(Boolean);
  return [...new Set(parts)].join(', ') || null; // a location without a street may be named after its city
}

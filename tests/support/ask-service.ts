/** Asks a test's service, often at its control address, and reads the reply. */
// biome-ignore lint/suspicious/noExplicitAny: tests read replies field by field
export const askService = async (address: string, body?: unknown, token = ''): Promise<any> => {
  const response = await fetch(address, {
    method: body ? 'POST' : 'GET',
    headers: { 'Content-Type': 'application/json', Authorization: `Bearer ${token}` },
    body: body ? JSON.stringify(body) : undefined,
  });
  return response.json();
};

export function classPageScript(): Promise<{ body: string; headers: Record<string, string> }>;

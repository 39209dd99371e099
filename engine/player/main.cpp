// The headless player.
int main() { return 0; }

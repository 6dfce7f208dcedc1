void main() { this is no program }

"""What the voice server can do, one file for each job."""
